/** For work that two open tabs would spoil for each other. */

/** Waits for its turn among the tabs. Pages without https have no locks, and hardly ever a second tab. */
export const oneTabAtATime = <Result>(name: string, work: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? (navigator.locks.request(name, work) as Promise<Result>) : work();
