/** The developer console. */
export { toggleDeveloperConsole } from './developer-console';
