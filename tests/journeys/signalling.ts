/** The servers on which the members of a session over the internet find each other. */

import { type Client, ClientReadyState, EventRepository } from '@nostr-relay/common';
import { NostrRelay } from '@nostr-relay/core';
import type { BrowserContext } from '@playwright/test';

/** What members say there is for the moment only. */
class NoEvents extends EventRepository {
  isSearchSupported = () => false;
  upsert = () => ({ isDuplicate: false });
  find = () => [];
  destroy = async () => {};
}

export function startSignalling() {
  const server = new NostrRelay(new NoEvents());
  return {
    /** Answers a device in place of all servers. */
    serve: (context: BrowserContext): Promise<void> =>
      context.routeWebSocket(/^wss:/, (socket) => {
        const client: Client = { readyState: ClientReadyState.OPEN, send: (text: string) => socket.send(text) };
        server.handleConnection(client);
        socket.onMessage((text) => void server.handleMessage(client, JSON.parse(String(text))));
        socket.onClose(() => {
          client.readyState = ClientReadyState.CLOSED;
          server.handleDisconnect(client);
        });
      }),
  };
}
