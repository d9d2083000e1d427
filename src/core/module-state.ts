/** What changes in a module is in one record made here, so that tests can give every module its first state again. */
const resets: (() => void)[] = [];

export function moduleState<State extends object>(initial: () => State): State {
  const state = initial();
  resets.push(() => {
    for (const key of Object.keys(state)) delete state[key as keyof State];
    Object.assign(state, initial());
  });
  return state;
}

export function resetModuleState(): void {
  for (const reset of resets) reset();
}
