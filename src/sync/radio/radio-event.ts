/** What can be heard from a mesh radio. */
/** What a packet is about. */
export const ports = { text: 1, position: 3, nodeInfo: 4, atak: 72, atakV2: 78, forwarder: 257 };

/** In place of a receiver: everybody. */
export const broadcastNode = 0xffff_ffff;

/** Nodes by their numbers. `time` is when the radio has heard it, in seconds since 1970: it keeps packets for the app. */
export type PacketMeta = { from: number; to: number; channel: number; id: number; time?: number };

export type MeshUser = { id: string; longName: string; shortName: string };

/** Degrees times 10^7, metres, metres a second, and degrees times 10^5. Null for what isn't known. */
export type MeshPosition = {
  latitudeI: number;
  longitudeI: number;
  altitude: number | null;
  groundSpeed: number | null;
  groundTrack: number | null;
  /** Of the fix, in seconds since 1970. */
  time: number | null;
};

type TakSender = { callsign: string; uid: string };

/** What another radio has sent. */
export type RadioNews =
  | {
      kind: 'takPli';
      /** Degrees times 10^7, metres, metres a second, degrees, percent. */
      pli: TakSender & {
        latitudeI: number;
        longitudeI: number;
        altitude: number;
        speed: number;
        course: number;
        role: number;
        team: number;
        battery: number | null;
      };
    }
  | { kind: 'takChat'; chat: TakSender & { message: string; to: string; messageId: string } }
  | { kind: 'position'; position: MeshPosition }
  | { kind: 'user'; user: MeshUser }
  | { kind: 'text'; text: string }
  | { kind: 'cotXml'; xml: string }
  | { kind: 'ignored'; port: number; reason: string };

export type RadioEvent =
  | (RadioNews & { meta: PacketMeta })
  /** The radio's own number. */
  | { kind: 'myInfo'; nodeNum: number }
  /** What the radio knows of another one. */
  | { kind: 'nodeInfo'; nodeNum: number; user: MeshUser | null; position: MeshPosition | null }
  /** It has told all that it knows, after the request with this id. */
  | { kind: 'configComplete'; id: number }
  /** It has started anew, and tells nothing until it is asked. */
  | { kind: 'rebooted' };
