/** Friends, presence and invites of the account service for tests. */
type Json = Record<string, unknown>;
type Person = { email: string; callsign: string | null };
type Friendship = { id: string; from: Person; to: Person; status: 'pending' | 'accepted' };
type Invite = { id: string; from: Person; to: Person; code: unknown; transport: unknown; bridgeUrl: unknown };

const onlineFor = 150_000; // since the last heartbeat, in ms

export function createFriends(people: readonly Person[]) {
  const lastSeen = new Map<Person, number>();
  let friendships: Friendship[] = [];
  let invites: Invite[] = [];
  let made = 0;

  const otherOf = ({ from, to }: Friendship, me: Person) => (from === me ? to : from);
  const mine = (me: Person, id: unknown) =>
    friendships.find((friendship) => friendship.id === id && [friendship.from, friendship.to].includes(me));

  function asSeenBy(me: Person, friendship: Friendship): Json {
    const { email, callsign } = otherOf(friendship, me);
    const seen = lastSeen.get(otherOf(friendship, me));
    const isAccepted = friendship.status === 'accepted';
    return {
      id: friendship.id,
      callsign,
      email,
      emailMasked: email.replace(/(?<=^.).*(?=@)/, '***'),
      status: friendship.status,
      ...(!isAccepted && { direction: friendship.from === me ? 'outgoing' : 'incoming' }),
      online: isAccepted && seen !== undefined && Date.now() - seen < onlineFor,
      ...(isAccepted && seen !== undefined && { lastSeen: new Date(seen).toISOString() }),
    };
  }

  const end = (me: Person, { friendId }: Json) => {
    const ended = mine(me, friendId);
    friendships = friendships.filter((friendship) => friendship !== ended);
    return {};
  };

  const answers: Record<string, (me: Person, body: Json) => Json | Response> = {
    'POST /v1/presence/heartbeat'(me) {
      lastSeen.set(me, Date.now());
      return {
        friends: friendships.filter(({ from, to }) => from === me || to === me).map((one) => asSeenBy(me, one)),
        invites: invites
          .filter(({ to }) => to === me)
          .map(({ from, to: _, ...invite }) => ({ ...invite, fromCallsign: from.callsign })),
      };
    },
    'POST /v1/friends/request'(me, { email }) {
      if (!/^\S+@\S+\.\S+$/.test(String(email))) return Response.json({ error: 'invalid_email' }, { status: 400 });
      const to = people.find((person) => person.email === String(email).toLowerCase());
      const isKnown = friendships.some((one) => [one.from, one.to].includes(me) && otherOf(one, me) === to);
      // Nobody learns who has an account.
      if (to && to !== me && !isKnown) friendships.push({ id: `friend-${++made}`, from: me, to, status: 'pending' });
      return {};
    },
    'POST /v1/friends/accept'(me, { friendId }) {
      const friendship = mine(me, friendId);
      if (friendship?.to !== me) return Response.json({ error: 'not_found' }, { status: 404 });
      friendship.status = 'accepted';
      return {};
    },
    'POST /v1/friends/decline': end,
    'POST /v1/friends/remove': end,
    'POST /v1/sync/invite'(me, { friendId, code, transport, bridgeUrl }) {
      const friendship = mine(me, friendId);
      if (friendship?.status !== 'accepted') return Response.json({ error: 'not_friends' }, { status: 403 });
      invites.push({ id: `invite-${++made}`, from: me, to: otherOf(friendship, me), code, transport, bridgeUrl });
      return {};
    },
  };

  /** `call` is method and path. Gives nothing for a call of something else. */
  return function answerFriends(me: Person, call: string, body: Json): Json | Response | undefined {
    const [, consumed] = call.match(/^POST \/v1\/sync\/invite\/([^/]+)\/consume$/) ?? [];
    if (consumed) {
      invites = invites.filter(({ id, to }) => id !== decodeURIComponent(consumed) || to !== me);
      return {};
    }
    return Object.hasOwn(answers, call) ? answers[call](me, body) : undefined;
  };
}
