// Runs first in the engine of each plugin, and makes the API that plugins are written for. It is used as text: nothing can
// be imported here, and no build step changes it. Its value is a function of the app's one answering function and the
// global object.
//
// Plugins and their libraries replace built-in functions, so everything needed later is kept from the start. For the same
// reason there are no methods of lists here, no spreading of lists and no `for … of`.
(hostFunction, scope) => {
  const { parse, stringify } = JSON;
  const { defineProperty, freeze, keys } = Object;
  const { isArray } = Array;
  const { apply } = Reflect;
  const [PluginError, PluginPromise, toText, toNumber] = [Error, Promise, String, Number];
  // Called through `apply`, so the chains in `net.fetch` and `__quarlServe` still work when a
  // plugin has replaced `Promise.prototype.then`.
  const { then } = Promise.prototype;

  // Arguments as the app wants them
  const text = (value) => (value == null ? '' : toText(value));
  // Lets callers take options apart without a check: taking apart null or undefined would throw.
  const record = (value) => value ?? {};
  const list = (value) => (isArray(value) ? value : []);
  const body = (value) => (typeof value === 'string' ? value : stringify(value));
  // Anything but a list gives an empty list, and the entries become text: [1, 'a'] gives ['1',
  // 'a'].
  const texts = (values) => {
    const result = [];
    for (let index = 0; index < list(values).length; index++) result[index] = toText(values[index]);
    return result;
  };

  // Calls to the app
  const call = (operation, args) => {
    // `stringify` gives undefined for a function, so the second fallback keeps the argument valid
    // JSON text.
    const answer = hostFunction(operation, stringify(args ?? null) ?? 'null');
    // The answer is JSON text: [true, result] on success, or a list that starts with something
    // else and holds the reason. An empty answer counts as success with null.
    const result = typeof answer === 'string' && answer ? parse(answer) : [true, null];
    if (!isArray(result)) throw new PluginError(`${operation} failed`);
    if (result[0] !== true) throw new PluginError(toText(result[1]));
    return result[1];
  };

  // Functions and promises cross as numbers
  let lastCallback = 0;
  let lastPromise = 0;
  // Without a prototype, a number that isn't registered gives undefined, even when the plugin has
  // added something to `Object.prototype`.
  const callbacks = { __proto__: null };
  const promises = { __proto__: null };

  // Numbers start at 1 and aren't used again. The function is kept until the app calls
  // `__quarlRelease` with its number. What isn't a function becomes null and takes no number.
  const register = (callback) => {
    if (typeof callback !== 'function') return null;
    lastCallback++;
    callbacks[lastCallback] = callback;
    return lastCallback;
  };

  // The promise is filed under its number before the app is called, so `__quarlSettle` can find
  // it. When the call itself fails, the entry is removed and the promise rejects, so that failure
  // reaches the plugin like a later one.
  const callAsync = (operation, args) =>
    new PluginPromise((resolve, reject) => {
      lastPromise++;
      const id = lastPromise;
      promises[id] = { resolve, reject };
      try {
        // The number comes after the spread, so a field `$promise` in options that a plugin
        // passes, as in `files.open`, can't take its place.
        call(operation, { ...args, $promise: id });
      } catch (error) {
        delete promises[id];
        reject(error);
      }
    });

  /** The functions among the options of a pane's row become numbers. */
  const wire = (options) => {
    if (options == null) return {};
    if (typeof options !== 'object') return options;
    const wired = isArray(options) ? [] : {};
    const names = keys(options);
    // Only the top level is searched: { onChange: f, max: 5 } becomes { onChange: { $fn: 7 }, max:
    // 5 } when 7 is the next number. A function nested deeper stays as it is, and is lost in the
    // JSON text.
    for (let index = 0; index < names.length; index++) {
      const value = options[names[index]];
      wired[names[index]] = typeof value === 'function' ? { $fn: register(value) } : value;
    }
    return wired;
  };

  // Here `off` just tells the app the number that it gave. The callback stays registered on this
  // side until the app releases it, as the bus does in its own `off`.
  const subscribe = (operation, args, end) => {
    const id = call(operation, args);
    return freeze({
      off() {
        if (id) call(end, { id });
      },
    });
  };

  // The log
  const formatOne = (value) => {
    if (typeof value === 'string') return value;
    try {
      // JSON text of an error would usually be {}, since its message and stack aren't enumerable,
      // so errors are written out here.
      if (value instanceof PluginError) return toText(value) + (value.stack ? `\n${value.stack}` : '');
      return stringify(value) ?? toText(value);
    } catch {
      // JSON fails on cycles and on big integers; the plain text of the value is logged then.
      return toText(value);
    }
  };
  const logAt =
    (level) =>
    (...values) => {
      let line = '';
      for (let index = 0; index < values.length; index++) line += (index > 0 ? ' ' : '') + formatOne(values[index]);
      call('log', { level, text: line });
    };
  const log = { info: logAt('info'), warn: logAt('warn'), error: logAt('error') };

  /** A callback can be an async function: then its failure would go unnoticed. */
  const watch = (result) => {
    // Anything with a `then` is watched, not just built-in promises. The success handler is left
    // out because only failures are logged.
    if (typeof result?.then === 'function') result.then(undefined, log.error);
  };

  /** Sockets and devices tell all that happens to them through one callback. */
  const makeEvents = (...types) => {
    // The types given here are the only ones with a list. For another type the lookup gives
    // undefined, so `add` ignores the listener and `fn` tells nobody.
    const listeners = { __proto__: null };
    for (let index = 0; index < types.length; index++) listeners[types[index]] = [];
    return {
      fn: register((type, data) => {
        const told = listeners[type];
        // The length is read again in each round, so a listener that is added while an event is
        // told hears that event too. Events aren't kept for listeners that come later.
        for (let index = 0; index < (told?.length ?? 0); index++) watch(apply(told[index], undefined, [data]));
      }),
      add(type, listener) {
        const told = listeners[type];
        if (told && typeof listener === 'function') told[told.length] = listener;
      },
    };
  };

  const device = {
    kinds: () => call('device.kinds'),
    serialPorts: () => callAsync('device.serialPorts', {}),
    bleScan(options) {
      const { service, timeout } = record(options);
      // A missing, zero or unreadable timeout gives NaN or 0, and so becomes 8000.
      return callAsync('device.bleScan', { service: text(service), timeout: toNumber(timeout) || 8000 });
    },
    open(options) {
      // From here on `device` is the id that the plugin gave, not the API object of that name, and
      // `id` below is the app's number for the open channel.
      const { kind, id: device, baud, host, port, service } = record(options);
      const events = makeEvents('open', 'data', 'close', 'error');
      const id = call('device.open', {
        kind: text(kind),
        id: text(device),
        baud: toNumber(baud) || 115200,
        host: text(host),
        port: toNumber(port) || 0,
        service: text(service),
        fn: events.fn,
      });
      const channel = freeze({
        id,
        write: (data, characteristic) =>
          call('device.write', {
            id,
            data: text(data),
            characteristic: characteristic == null ? null : toText(characteristic),
          }),
        read: (characteristic) => callAsync('device.read', { id, characteristic: text(characteristic) }),
        subscribe: (characteristic) => callAsync('device.subscribe', { id, characteristic: text(characteristic) }),
        close: () => call('device.close', { id }),
        // Listeners can be added after `open` has returned, since `events.fn` looks them up when
        // an event comes. Returning the channel allows chains of `on`.
        on(type, listener) {
          events.add(type, listener);
          return channel;
        },
      });
      return channel;
    },
  };

  const makePane = (pane) => {
    // Sends the pane's number with the operation and returns the pane's API, so calls can be
    // chained. `api` is declared further down, which works because `send` runs only once its
    // methods are called.
    const send = (operation, args) => {
      call(operation, { pane, ...args });
      return api;
    };
    const add = (kind, id, options) => send('pane.add', { kind, id, options });
    const adder = (kind) => (id, options) => add(kind, text(id), wire(options));
    const api = freeze({
      heading: (value) => add('heading', '', { text: text(value) }),
      hint: (value) => add('hint', '', { text: text(value) }),
      separator: () => add('separator', '', {}),
      label: (id, caption, value) => add('label', text(id), { caption: text(caption), value: text(value) }),
      text: adder('text'),
      number: adder('number'),
      select: adder('select'),
      check: adder('check'),
      button: adder('button'),
      list: adder('list'),
      progress: adder('progress'),
      image: adder('image'),
      // JSON drops fields that are undefined, so a missing value is sent as null.
      set: (id, value) => send('pane.set', { id: toText(id), value: value ?? null }),
      get: (id) => call('pane.get', { pane, id: toText(id) }),
      // Only false itself disables: `enable('a')` and `enable('a', 0)` both enable. `visible`
      // follows the same rule.
      enable: (id, on) => send('pane.flag', { id: toText(id), flag: 'enabled', on: on !== false }),
      visible: (id, on) => send('pane.flag', { id: toText(id), flag: 'visible', on: on !== false }),
      setTitle: (title) => send('pane.title', { title: toText(title) }),
      clear: () => send('pane.clear'),
      show: () => send('pane.show'),
    });
    return api;
  };

  const ui = {
    button(options) {
      const { label, icon, tooltip, onClick } = record(options);
      const args = { label: text(label), icon: text(icon), tooltip: text(tooltip), fn: register(onClick) };
      const id = call('ui.button', args);
      // `void` hides the app's answer, so the setters return undefined. Removing the button goes
      // through the same operation, as a property of its own.
      const set = (prop, value) => void call('button.set', { id, prop, value });
      return freeze({
        setEnabled: (value) => set('enabled', value !== false),
        setLabel: (value) => set('label', toText(value)),
        setTooltip: (value) => set('tooltip', toText(value)),
        // The reverse of `setEnabled`: here only true itself counts, so `setChecked(1)` unchecks,
        // while `setEnabled(0)` enables.
        setChecked: (value) => set('checked', value === true),
        remove: () => set('remove', true),
      });
    },
    pane(options) {
      const { title, icon } = record(options);
      // The app's answer is the pane's number, which the methods of the pane send back with their
      // calls. An empty icon name is kept; only a missing one becomes "extension".
      return makePane(call('ui.pane', { title: text(title), icon: icon == null ? 'extension' : toText(icon) }));
    },
    menu(options) {
      const { label, icon, onSelect } = record(options);
      return subscribe('ui.menu', { label: text(label), icon: text(icon), fn: register(onSelect) }, 'ui.menu.off');
    },
    notify: (value) => void call('ui.notify', { text: toText(value) }),
    openUrl: (url) => call('ui.openUrl', { url: toText(url) }),
    playVideo: (url, options) => call('ui.playVideo', { url: toText(url), title: text(record(options).title) }),
    alert: (title, value) => void call('ui.alert', { title: text(title), text: text(value) }),
    confirm: (title, value) => callAsync('ui.confirm', { title: text(title), text: text(value) }),
    prompt: (title, question, value) =>
      callAsync('ui.prompt', { title: text(title), text: text(question), value: text(value) }),
  };

  // Text is taken as JSON and parsed here, so malformed text throws before the app is called.
  // Other values pass as they are.
  const readJson = (data) => (typeof data === 'string' ? parse(data) : (data ?? null));

  const map = {
    points: (layer, points) => void call('map.points', { layer: text(layer), points: points ?? [] }),
    lines: (layer, lines, style) =>
      void call('map.lines', { layer: text(layer), lines: lines ?? [], style: record(style) }),
    geojson: (layer, data, style) =>
      call('map.geojson', { layer: text(layer), data: readJson(data), style: record(style) }),
    tiles: (layer, options) => void call('map.tiles', { layer: text(layer), ...options }),
    clear: (layer) => void call('map.clear', { layer: text(layer) }),
    // The check for null matters: `Number(null)` is 0, which would ask for zoom level 0 instead of
    // leaving the zoom open.
    goTo: (lat, lon, zoom) =>
      void call('map.goto', { lat: toNumber(lat), lon: toNumber(lon), zoom: zoom == null ? null : toNumber(zoom) }),
    view: () => call('map.view'),
    on: (event, callback) => subscribe('map.on', { event: toText(event), fn: register(callback) }, 'map.off'),
    pick: (prompt) => callAsync('map.pick', { prompt: text(prompt) }),
    elevation: (points) => callAsync('map.elevation', { points: points ?? [] }),
    addPoint: (lat, lon, name) =>
      void call('map.addpoint', { lat: toNumber(lat), lon: toNumber(lon), name: text(name) }),
    addGeoJSON: (name, data) =>
      call('map.addgeojson', { name: name == null ? 'layer' : toText(name), data: readJson(data) }),
    metric: () => call('map.metric'),
  };

  const items = {
    list: () => call('items.list'),
    get: (id) => call('items.get', { id: toText(id) }),
    add: (item) => call('items.add', { item: record(item) }),
    update: (id, patch) => call('items.update', { id: toText(id), patch: record(patch) }),
    remove: (id) => call('items.remove', { id: toText(id) }),
    on: (callback) => subscribe('items.on', { fn: register(callback) }, 'items.off'),
  };

  const cot = {
    send: (xml) => call('cot.send', { xml: toText(xml) }),
    on: (callback) => subscribe('cot.on', { fn: register(callback) }, 'cot.off'),
    connected: () => call('cot.connected'),
    marker: (options) => call('cot.marker', record(options)),
    // Passing on is the default: `relay` is off only when it is false itself.
    inject(xml, options) {
      const { via, relay } = record(options);
      return call('cot.inject', { xml: toText(xml), via: text(via), relay: relay !== false });
    },
    outgoing: (callback) => subscribe('cot.outgoing', { fn: register(callback) }, 'cot.outgoing.off'),
    link(options) {
      const { name, connected, detail } = record(options);
      call('cot.link', { name: text(name), connected: connected === true, detail: text(detail) });
    },
  };

  // Parsing waits until `json()` is called, so a response that isn't JSON can still be read as
  // text. A status of 204 counts as ok, 304 doesn't.
  const wrapResponse = (result) =>
    freeze({ ...result, ok: result.status >= 200 && result.status <= 299, json: () => parse(result.text) });

  const net = {
    fetch(url, options) {
      const { method, headers, body: content, timeout, binary } = record(options);
      // The body { a: 1 } is sent as the text {"a":1} with `json` true, while a body that is text
      // already goes unchanged with `json` false. A timeout of 0 is passed on, since only a
      // missing one becomes 30000.
      const answer = callAsync('net.fetch', {
        url: toText(url),
        method: method ?? 'GET',
        headers: record(headers),
        body: content == null ? null : body(content),
        json: content != null && typeof content !== 'string',
        timeout: timeout ?? 30000,
        binary: binary === true,
      });
      return apply(then, answer, [wrapResponse]);
    },
    socket(url, options) {
      const events = makeEvents('open', 'message', 'close', 'error');
      const protocols = texts(record(options).protocols);
      // The callback is registered first because its number travels with the request. `socket.on`
      // fills its lists afterwards.
      const id = call('net.socket', { url: toText(url), protocols, fn: events.fn });
      const socket = freeze({
        send: (content) => call('socket.send', { id, text: body(content) }),
        close: () => void call('socket.close', { id }),
        on(type, listener) {
          events.add(type, listener);
          return socket;
        },
      });
      return socket;
    },
  };

  const storage = {
    get(key, fallback) {
      const stored = call('storage.get', { key: toText(key) });
      // The fallback is for keys that have no text. A stored null comes back as null, because its
      // text is "null".
      return stored == null ? fallback : parse(stored);
    },
    // Values are kept as JSON text. `stringify` gives undefined for undefined and for functions,
    // so these are stored as null.
    set: (key, value) => void call('storage.set', { key: toText(key), value: stringify(value) ?? 'null' }),
    remove: (key) => void call('storage.remove', { key: toText(key) }),
    keys: () => call('storage.keys'),
  };

  const files = {
    read: (name) => call('files.read', { name: toText(name) }),
    write: (name, content) => call('files.write', { name: toText(name), text: toText(content) }),
    list: () => call('files.list'),
    open: (options) => callAsync('files.open', record(options)),
    save: (options) => callAsync('files.save', record(options)),
  };

  const location = {
    current: () => call('location.current'),
    watch: (callback) => subscribe('location.watch', { fn: register(callback) }, 'location.off'),
  };

  const bus = {
    // A missing payload becomes null, so listeners get null and not undefined.
    emit: (topic, data) => void call('bus.emit', { topic: toText(topic), data: data ?? null }),
    on: (topic, callback) => subscribe('bus.on', { topic: toText(topic), fn: register(callback) }, 'bus.off'),
    // A new number is made even for the same function. When a plugin provides a name again, the
    // bus releases the number that it held before.
    provide: (name, service) => call('bus.provide', { name: toText(name), fn: register(service) }),
    call: (name, ...args) => callAsync('bus.call', { name: toText(name), args }),
    services: () => call('bus.services'),
  };

  // What the app calls
  const toList = (json) => {
    // A JSON list becomes the arguments; any other value becomes the only one: [1,2] calls f(1,
    // 2), and 5 calls f(5).
    const args = parse(json);
    return isArray(args) ? args : [args];
  };
  const entries = {
    __quarlDispatch(id, args) {
      const callback = callbacks[id];
      // A callback may have been released since the app decided to call it; then nothing happens.
      if (!callback) return;
      watch(apply(callback, undefined, toList(args)));
    },
    __quarlSettle(id, isResolved, json) {
      const promise = promises[id];
      if (!promise) return;
      // Removed before it is settled, so a second answer for the same number finds nothing.
      delete promises[id];
      const value = parse(json);
      // The app enters the engine with numbers and texts only, so true arrives as 1.
      if (isResolved === 1) promise.resolve(value);
      else promise.reject(new PluginError(toText(value)));
    },
    __quarlRelease(id) {
      delete callbacks[id];
    },
    __quarlServe(id, args, req) {
      const service = callbacks[id];
      // As an async function it turns a missing service, bad arguments and a throwing service
      // alike into a rejection, which is sent as a failed reply.
      const run = async () => {
        if (!service) throw new PluginError('the service has gone');
        return apply(service, undefined, toList(args));
      };
      const reply = (ok, value) => void call('bus.reply', { req, ok, value });
      // Starting from a resolved promise puts the service off to the job queue, so it runs after
      // this entry has returned. The constructor is used because a plugin could have replaced
      // `Promise.resolve`.
      const started = apply(then, new PluginPromise((resolve) => resolve()), [run]);
      // A failure crosses as text: new TypeError('no') is sent as "no", and a thrown text as
      // itself.
      apply(then, started, [
        (value) => reply(true, value ?? null),
        (error) => reply(false, toText(error?.message ?? error)),
      ]);
    },
  };
  // Properties defined with just a value can't be overwritten or deleted. The app looks these
  // functions up by name each time it enters, so they have to stay in place.
  for (const name in entries) defineProperty(scope, name, { value: entries[name] });

  // Timers and the console, which the engine lacks
  const startTimer =
    (repeat) =>
    (callback, ms, ...extra) => {
      // Extra arguments are kept for the call: setTimeout(done, 20, 'right') calls done('right').
      // The result is returned so that `__quarlDispatch` can watch an async callback for failure.
      const fn = register(() => apply(callback, undefined, extra));
      return call('timer.start', { fn, ms: toNumber(ms) || 0, repeat });
    };
  const clearTimer = (id) => {
    // Clearing a timer that was never set, with undefined or null, does nothing, as in browsers.
    if (id) call('timer.stop', { id: toNumber(id) });
  };
  scope.setTimeout = startTimer(false);
  scope.setInterval = startTimer(true);
  scope.clearTimeout = clearTimer;
  scope.clearInterval = clearTimer;
  scope.console = freeze({ log: log.info, info: log.info, debug: log.info, warn: log.warn, error: log.error });

  const spaces = { device, ui, map, items, cot, net, storage, files, location, bus, log };
  // Freezing is shallow: without this loop, a plugin could still change the functions inside
  // `quarl.map` and the others.
  for (const name in spaces) freeze(spaces[name]);
  // Asked once, while the prelude is installed. If the app refuses, the prelude throws, and
  // `install` returns the reason as text.
  const plugin = freeze(call('plugin.info'));
  // Defined last, when its parts are complete, and read-only, because `callExport` reads it from
  // the global object to hand it to the plugin's functions. `self` asks the app anew at each call,
  // while `plugin` stays as it was at the start.
  defineProperty(scope, 'quarl', {
    value: freeze({ apiLevel: plugin.apiLevel, plugin, self: () => call('self'), ...spaces }),
    enumerable: true,
  });
};
