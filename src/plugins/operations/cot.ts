/** The part that plugins take in what TAK devices say to each other. */
import type { CotRecord } from '../../exchange/cot/cot-record';
import { decodeCotFrame } from '../../exchange/cot/decode';
import { buildCotMarkerXml } from '../../exchange/cot/write-event';
import type { Kind } from '../engine/holdings';
import type { PluginCotEvent } from '../engine/host-services';
import type { Operation } from '../engine/runtime';
import { argBool, argCallbackId, pluginArgNumber, pluginArgString } from './arguments';

/**
 * Frames from links become events for plugins here, and plugins can listen, send, inject and
 * report links of their own. A received frame is decoded to a record, which is cut down to the
 * fields that suit its kind and joined with the frame's text. Sending, injecting, listening,
 * linking and reading the own position record all ask for the "cot" permission before anything
 * else. Listeners are kept by the runtime, links among the plugin's holdings.
 */
type Description = { kind: PluginCotEvent['kind']; [field: string]: unknown };

/**
 * Null, from a frame that couldn't be decoded, and types not named here both end as "other", so
 * the plugin still hears of the frame.
 */
function describeRecord(record: CotRecord | null): Description {
  if (record?.type === 'cot_detection') {
    const { uid, cot_type: type, callsign, lat, lon, hae, how, remarks, stale, course } = record;
    // A height that isn't a finite number becomes 0. A course like that is left out instead, since
    // 0 would be a real direction.
    const height = Number.isFinite(hae) ? hae : 0;
    const heading = Number.isFinite(course) ? { course } : {};
    return {
      kind: 'item',
      uid,
      type,
      callsign,
      lat,
      lon,
      hae: height,
      how,
      remarks,
      stale,
      ...heading,
    };
  }
  if (record?.type === 'cot_chat') {
    const { uid, from, room, text } = record;
    return { kind: 'chat', uid, from, room, text };
  }
  if (record?.type === 'cot_delete') return { kind: 'delete', uid: record.uid };
  return { kind: 'other' };
}

function decode(frame: Uint8Array): CotRecord | null {
  try {
    return decodeCotFrame(frame);
  } catch {
    return null; // damaged: the plugin gets it as it is
  }
}

/** The first byte of a frame that isn't XML. */
const binaryMark = 191;

/** What plugins hear of a frame that a link has received. */
export function toPluginCotEvent(frame: string | Uint8Array, via: string): PluginCotEvent | null {
  // Text is encoded so that both sorts of frame take the same way from here. UTF-8 never begins
  // with byte 191, so a string is never mistaken for a binary frame.
  const bytes = typeof frame === 'string' ? new TextEncoder().encode(frame) : frame;
  if (bytes.length === 0) return null;
  // Binary frames carry an empty text, and plugins have only the described fields. The decoder
  // replaces invalid bytes and doesn't throw, so damaged text still arrives.
  const xml = bytes[0] === binaryMark ? '' : new TextDecoder().decode(bytes);
  return { xml, via, ...describeRecord(decode(bytes)) };
}

type Link = { name: string; disconnect(): void };
const links: Kind<Link> = { end: (link) => link.disconnect() };

export const cotOperations: Record<string, Operation> = {
  'cot.send'(plugin, args) {
    plugin.require('cot', 'cot.send');
    const xml = pluginArgString(args, 'xml');
    // Text without an event is answered with false, as is a host that can't send; cot.inject
    // throws for such text.
    return xml.includes('<event') && (plugin.host.sendCot?.(xml) ?? false);
  },
  'cot.on'(plugin, args) {
    plugin.require('cot', 'cot.on');
    return plugin.listen('cot', argCallbackId(args));
  },
  'cot.off': (plugin, args) => plugin.unlisten(pluginArgNumber(args, 'id', 0)),
  'cot.connected': ({ host }) => host.cotConnected?.() ?? false,
  'cot.inject'(plugin, args) {
    plugin.require('cot', 'cot.inject');
    const xml = pluginArgString(args, 'xml');
    if (!xml.includes('<event')) throw new Error('cot.inject needs a CoT <event> document');
    const via = pluginArgString(args, 'via').trim() || plugin.manifest.name;
    return plugin.host.injectCot?.(xml, via, argBool(args, 'relay', true)) ?? false;
  },
  'cot.outgoing'(plugin, args) {
    plugin.require('cot', 'cot.outgoing');
    return plugin.listen('outgoing', argCallbackId(args));
  },
  'cot.outgoing.off': (plugin, args) => plugin.unlisten(pluginArgNumber(args, 'id', 0)),
  'cot.link'(plugin, args, length) {
    plugin.require('cot', 'cot.link');
    const { manifest, host, held } = plugin;
    const name = pluginArgString(args, 'name').trim() || manifest.name;
    // The plugin's id is part of the key, so two plugins can both have a link named "radio":
    // "a/radio" and "b/radio".
    const setLink = (isConnected: boolean, detail: string): void =>
      host.setLink?.(`${manifest.id}/${name}`, name, isConnected, detail);
    // A new report replaces the held link of the same name, so repeated reports don't pile up.
    for (const [id, link] of held.list(links)) if (link.name === name) held.take(links, id);
    const isConnected = argBool(args, 'connected');
    // Only a connected link is held, because its end has to report it as disconnected. One that is
    // already down leaves nothing to undo.
    if (isConnected) held.add(links, { name, disconnect: () => setLink(false, '') }, length);
    // Comes last: if holding the link fails, the host isn't told of a connection that nothing
    // would end.
    setLink(isConnected, pluginArgString(args, 'detail'));
  },
  self(plugin) {
    plugin.require('cot', 'self');
    return plugin.host.self?.() ?? null;
  },
  'cot.marker': ({ manifest }, args) =>
    buildCotMarkerXml({
      uid: pluginArgString(args, 'uid') || `${manifest.id}.${Date.now()}`,
      callsign: pluginArgString(args, 'callsign') || pluginArgString(args, 'name') || undefined,
      lat: pluginArgNumber(args, 'lat', 0),
      lon: pluginArgNumber(args, 'lon', 0),
      cotType: pluginArgString(args, 'type'),
      remarks: pluginArgString(args, 'remarks'),
      staleSeconds: pluginArgNumber(args, 'staleSeconds', 3600),
    }),
};
