/**
 * Reads a JSON document piece by piece, without ever holding its whole text: files of points can be
 * longer than the longest string a browser can make.
 */

type JsonToken = { t: '{' | '}' | '[' | ']' | ':' | ',' } | { t: 'val'; v: unknown };

/**
 * Called synchronously from within `push` and `end`, so an error that the receiver throws stops
 * the tokenizer as well.
 */
type Emit = (token: JsonToken) => void;

const escapes: Record<string, string> = {
  '"': '"',
  '\\': '\\',
  '/': '/',
  b: '\b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
};
/**
 * A map, because `null` is itself a value here: `has` tells a known word from an unknown one,
 * which the result of `get` couldn't do as clearly.
 */
const literals = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
]);
const unexpectedEnd = 'Unexpected end of JSON input';

/** Turns text chunks into tokens. A token may be cut anywhere: the next chunk continues it. */
class JsonTokenizer {
  /**
   * Survives from one chunk to the next, together with the partial texts below. That is what lets
   * a token continue where the last chunk stopped.
   */
  private state: 'idle' | 'str' | 'strEsc' | 'strU' | 'num' | 'lit' = 'idle';
  /**
   * The finished parts of the current string: plain stretches and decoded escapes in their order,
   * joined at the closing quote.
   */
  private slices: string[] = [];
  /** The number or literal so far. */
  private run = '';
  private hexDigits = '';

  /**
   * Each turn either moves `at` forward or changes the state without consuming. The second happens
   * when a run starts or ends, and the next turn then reads the same character in the new state.
   */
  push(chunk: string, emit: Emit): void {
    let at = 0;
    while (at < chunk.length) {
      if (this.state === 'idle') at = this.readIdle(chunk, at, emit);
      else if (this.state === 'str') at = this.readString(chunk, at, emit);
      else if (this.state === 'strEsc') this.readEscape(chunk[at++]);
      else if (this.state === 'strU') this.readHexDigit(chunk[at++]);
      else at = this.readRun(chunk, at, emit);
    }
  }

  /** Completes a number or literal that only the end of the text ends. */
  end(emit: Emit): void {
    // `12` at the end of the text has no following character to close it. After this step, a state
    // other than idle means that a string is still open.
    if (this.state === 'num' || this.state === 'lit') this.endRun(emit);
    if (this.state !== 'idle') throw new SyntaxError(unexpectedEnd);
  }

  private readIdle(chunk: string, at: number, emit: Emit): number {
    const character = chunk[at];
    switch (character) {
      case ' ':
      case '\t':
      case '\n':
      case '\r':
        return at + 1;
      case '{':
      case '}':
      case '[':
      case ']':
      case ':':
      case ',':
        emit({ t: character });
        return at + 1;
      case '"':
        this.state = 'str';
        return at + 1;
      case 't':
      case 'f':
      case 'n':
        this.state = 'lit';
        // The first letter isn't consumed: `readRun` has to collect it as part of the word. It's a
        // lower-case letter, so the run is never empty.
        return at;
    }
    if (character !== '-' && !(character >= '0' && character <= '9')) {
      throw new SyntaxError(`Unexpected character ${JSON.stringify(character)} in JSON`);
    }
    this.state = 'num';
    return at;
  }

  /**
   * Takes the longest stretch without a quote or backslash as one slice. For `ab\n` it stores
   * `ab`, leaves the state at `strEsc`, and the string goes on after the escape. At the end of a
   * chunk the state stays `str`.
   */
  private readString(chunk: string, start: number, emit: Emit): number {
    let end = start;
    while (end < chunk.length && chunk[end] !== '"' && chunk[end] !== '\\') end++;
    if (end > start) this.slices.push(chunk.slice(start, end));
    if (end === chunk.length) return end;
    if (chunk[end] === '\\') {
      this.state = 'strEsc';
    } else {
      // An empty string has no slices and joins to an empty text. The slices are cleared before
      // the token goes out, or the next string would begin with them.
      const text = this.slices.join('');
      this.slices = [];
      this.state = 'idle';
      emit({ t: 'val', v: text });
    }
    return end + 1;
  }

  /**
   * Gets the one character behind the backslash. Only `u` needs more input; the others are
   * complete and lead straight back to the string.
   */
  private readEscape(character: string): void {
    if (character === 'u') {
      this.state = 'strU';
      return;
    }
    if (!Object.hasOwn(escapes, character)) {
      throw new SyntaxError(`Bad escape \\${character} in JSON string`);
    }
    this.slices.push(escapes[character]);
    this.state = 'str';
  }

  private readHexDigit(character: string): void {
    this.hexDigits += character;
    if (this.hexDigits.length < 4) return;
    // The check comes before parsing because parseInt stops at the first bad digit: `12g4` would
    // otherwise pass as hexadecimal 12.
    if (!/^[\da-f]{4}$/i.test(this.hexDigits)) {
      throw new SyntaxError('Bad \\u escape in JSON string');
    }
    this.slices.push(String.fromCharCode(Number.parseInt(this.hexDigits, 16)));
    this.hexDigits = '';
    this.state = 'str';
  }

  /**
   * A run ends only at a character that doesn't belong to it, and that one is left for `readIdle`.
   * With `[1` and `2]` as chunks, `run` is `1` after the first and `12` when the bracket ends it.
   */
  private readRun(chunk: string, start: number, emit: Emit): number {
    const belongs = this.state === 'num' ? isNumberCharacter : isLowerCaseLetter;
    let end = start;
    while (end < chunk.length && belongs(chunk[end])) end++;
    this.run += chunk.slice(start, end);
    if (end < chunk.length) this.endRun(emit);
    return end;
  }

  private endRun(emit: Emit): void {
    const { run, state } = this;
    if (state === 'lit' && !literals.has(run)) {
      throw new SyntaxError(`Bad literal ${JSON.stringify(run)} in JSON`);
    }
    // Both fields are reset before the token goes out, so the tokenizer is ready for the next
    // token; the copies above keep the old values.
    this.run = '';
    this.state = 'idle';
    emit({ t: 'val', v: state === 'num' ? Number(run) : literals.get(run) });
  }
}

/**
 * Decides only where a run stops. The text is converted as a whole in `endRun`.
 */
function isNumberCharacter(character: string): boolean {
  return (character >= '0' && character <= '9') || '.eE+-'.includes(character);
}

function isLowerCaseLetter(character: string): boolean {
  return character >= 'a' && character <= 'z';
}

/**
 * One open container and what may come next in it. States ending in `OrEnd` are those in which it
 * may close, and the closing check relies on that ending. After a comma the state is `key` or
 * `value`, which is why `[1,]` fails.
 */
type Frame =
  | {
      object: Record<string, unknown>;
      state: 'keyOrEnd' | 'key' | 'colon' | 'value' | 'commaOrEnd';
      key: string;
    }
  | { array: unknown[]; state: 'valueOrEnd' | 'value' | 'commaOrEnd' };

/** Builds the value from the tokens, and checks that they come in a possible order. */
class JsonTreeBuilder {
  private readonly stack: Frame[] = [];
  private root: unknown;
  /**
   * Needed besides `root`, since the document `null` has a root that looks like none.
   */
  private hasRoot = false;

  token(token: JsonToken): void {
    const top = this.stack.at(-1);
    switch (token.t) {
      case '{': {
        const object = {};
        // The container joins its parent while still empty and is filled in place later. The
        // parent already moves to `commaOrEnd`, which fits once the child's frame is popped.
        this.attach(object, top);
        this.stack.push({ object, state: 'keyOrEnd', key: '' });
        return;
      }
      case '[': {
        const array: unknown[] = [];
        this.attach(array, top);
        this.stack.push({ array, state: 'valueOrEnd' });
        return;
      }
      case '}':
      case ']': {
        // `in` binds tighter than `===`, so this compares two booleans: for `[1}` the frame is no
        // object but the token closes one. With no open container it's undefined, which also
        // fails.
        const isOwnEnd = top && 'object' in top === (token.t === '}');
        if (!isOwnEnd || !top.state.endsWith('OrEnd')) throw unexpected(token.t);
        this.stack.pop();
        return;
      }
      case ':':
        if (top?.state !== 'colon') throw unexpected(':');
        top.state = 'value';
        return;
      case ',':
        if (top?.state !== 'commaOrEnd') throw unexpected(',');
        top.state = 'object' in top ? 'key' : 'value';
        return;
      case 'val':
        // Strings are keys or values depending on the frame alone. A container in a key's place
        // doesn't come here; `attach` refuses it.
        if (top && (top.state === 'keyOrEnd' || top.state === 'key')) {
          if (typeof token.v !== 'string') throw new SyntaxError('Object key must be a string');
          top.key = token.v;
          top.state = 'colon';
        } else {
          this.attach(token.v, top);
        }
    }
  }

  finish(): unknown {
    if (this.stack.length || !this.hasRoot) throw new SyntaxError(unexpectedEnd);
    return this.root;
  }

  /**
   * The single way for a value to enter the tree, whether scalar or container. It checks the
   * state, stores the value, then demands a comma or the end.
   */
  private attach(value: unknown, top: Frame | undefined): void {
    if (!top) {
      if (this.hasRoot) throw new SyntaxError('Unexpected trailing JSON value');
      this.root = value;
      this.hasRoot = true;
      return;
    }
    if ('array' in top) {
      if (top.state === 'commaOrEnd') throw new SyntaxError('Unexpected value in array');
      top.array.push(value);
    } else {
      if (top.state !== 'value') throw new SyntaxError('Unexpected value in object');
      // A repeated key keeps its last value, as with JSON.parse.
      setOwn(top.object, top.key, value);
    }
    top.state = 'commaOrEnd';
  }
}

function unexpected(character: string): SyntaxError {
  return new SyntaxError(`Unexpected ${character}`);
}

/** Assigning to `__proto__` would change the object's prototype instead. */
function setOwn(object: Record<string, unknown>, key: string, value: unknown): void {
  if (key !== '__proto__') object[key] = value;
  else {
    Object.defineProperty(object, key, {
      value,
      enumerable: true,
      configurable: true,
      writable: true,
    });
  }
}

type Chunk = string | Uint8Array;

/** @throws the first syntax error, or the stream's own error */
export async function parseJsonStream(
  stream: ReadableStream<Chunk> | AsyncIterable<Chunk> | Iterable<Chunk>,
): Promise<unknown> {
  const tokenizer = new JsonTokenizer();
  const builder = new JsonTreeBuilder();
  const decoder = new TextDecoder();
  const emit = (token: JsonToken) => builder.token(token);
  // The next chunk is asked for only after this one is parsed. An error inside the loop also
  // closes the generator, which runs its `finally`.
  for await (const chunk of 'getReader' in stream ? readChunks(stream) : stream) {
    tokenizer.push(typeof chunk === 'string' ? chunk : decoder.decode(chunk, { stream: true }), emit);
  }
  // Flushes bytes of an unfinished character. This must come before `end`, which closes the last
  // number or literal, and `finish` must follow to see that value.
  tokenizer.push(decoder.decode(), emit);
  tokenizer.end(emit);
  return builder.finish();
}

/** Not every browser can loop over a stream itself. */
async function* readChunks(stream: ReadableStream<Chunk>): AsyncGenerator<Chunk> {
  const reader = stream.getReader();
  // Stays false when reading fails or the consumer leaves early, the two cases in which the stream
  // is cancelled.
  let isRead = false;
  try {
    for (;;) {
      const { done, value } = await reader.read();
      isRead = done;
      if (done) return;
      yield value;
    }
  } finally {
    // After an error the rest of the file isn't wanted.
    if (!isRead) reader.cancel().catch(() => {});
    // Comes after the cancel call, because a reader that has given up its lock can no longer
    // cancel.
    reader.releaseLock();
  }
}

export async function readJsonFile(file: Blob): Promise<unknown> {
  // Some shells hand over files that can't be streamed.
  if (typeof file.stream !== 'function') return JSON.parse(await file.text());
  return parseJsonStream(file.stream());
}
