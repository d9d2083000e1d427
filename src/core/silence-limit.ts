/** For answers that may take as long as they need, as long as something comes. */

/** `signal` ends what waits for the answer, with this reason, when the other side was silent for so many milliseconds. */
export function limitSilence(limit: number, getReason: () => Error) {
  const stop = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = (): void => clearTimeout(timer);
  const begin = (time = limit): void => {
    end();
    timer = setTimeout(() => stop.abort(getReason()), time);
  };
  return {
    signal: stop.signal,
    begin,
    end,
    /** Passes the answer on. */
    follow: <Part>(answer: ReadableStream<Part>, onPart?: (part: Part) => void): ReadableStream<Part> =>
      answer.pipeThrough(
        new TransformStream<Part, Part>({
          transform(part, output) {
            begin();
            onPart?.(part);
            output.enqueue(part);
          },
          flush: end,
        }),
      ),
  };
}
