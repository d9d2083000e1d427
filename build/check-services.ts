import type { Plugin } from 'vite';

/** Stops a build with damaged addresses of services: its page couldn't start. */
export const checkServices = (): Plugin => ({
  name: 'check-services',
  configResolved({ env }) {
    try {
      JSON.parse(env.VITE_SERVICES || '{}');
    } catch (error) {
      throw new Error(`VITE_SERVICES isn't valid JSON: ${(error as Error).message}`);
    }
  },
});
