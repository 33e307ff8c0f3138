/*
 * Redeems a pasted share code for the record with which the recipient connects again later. The
 * code names a room and carries a secret; the room is joined with the key made from that secret,
 * and the sharer answers with a welcome that holds a lasting secret, the terms and the models.
 * Whatever the outcome, this connection is closed again, so using the share takes a new one, made
 * from the returned record.
 */
import { FIRST_FAULT } from "@velmora/protocol/rpc/first-fault";
import { messageOf } from "../../message-of.ts";
import { pskFromSecret } from "../../relay/invite-secret.ts";
import { generateStaticKey, serializeStaticKey } from "../../relay/noise/static-key.ts";
import { isRoomGone } from "./is-room-gone.ts";
import type { ReceivedShare } from "./received-share.ts";
import { parseShareCode, SHARE_CODE_PREFIX } from "./share-code.ts";
import { ToRecipient } from "./share-messages.ts";
import type { joinShare, ShareChannel } from "./share-relay.ts";

export interface RedeemOptions {
  /** Null where the relay is turned off. */
  readonly relayUrl: string | null;
  readonly join: typeof joinShare;
  /** How this backend calls itself. */
  readonly name: string;
  readonly version: string;
  /** For the join, and once more for the sharer's answer. */
  readonly timeoutMs?: number;
}

export const RELAY_IS_OFF =
  "Shared providers need the co-op relay, which is turned off here (VELMORA_COOP_RELAY).";

const NO_LONGER_VALID =
  "This code is no longer valid: it was used already, its five minutes are over, or the share was withdrawn.";

/** Fails with a sentence for the admin who has the code. */
export async function redeemShareCode(
  text: string,
  { relayUrl, join, name, version, timeoutMs = 30_000 }: RedeemOptions,
): Promise<ReceivedShare> {
  const code = parseShareCode(text);
  if (!code) throw new Error(`That is not a share code. It starts with "${SHARE_CODE_PREFIX}".`);
  if (relayUrl === null) throw new Error(RELAY_IS_OFF);
  const { roomId } = code;
  const staticKey = generateStaticKey();
  const psk = pskFromSecret(code.secret);
  const room = { relayUrl, roomId, psk, staticKey, name, version, timeoutMs };
  // A room that is gone means that the code can't work again, while other failures may pass, so
  // the admin reads a different sentence for each.
  const channel = await join(room).catch((error: unknown) => {
    if (isRoomGone(error)) throw new Error(NO_LONGER_VALID);
    throw new Error(`The sharer’s Velmora could not be reached: ${messageOf(error)}`);
  });
  try {
    const { memberSecret, share, models } = await welcomeOf(channel, timeoutMs);
    // A secret of another form would let nobody in later.
    pskFromSecret(memberSecret);
    // The sharer ties the share to the public half of staticKey at this first join, so later
    // connections need this same key pair besides memberSecret.
    return {
      ...{ relayUrl, roomId, memberSecret, hostKey: channel.remoteKey },
      ...{ staticKey: serializeStaticKey(staticKey), share, models },
    };
  } finally {
    channel.close();
  }
}

type Welcome = Extract<ToRecipient, { t: "welcome" }>;

/**
 * Settles once, by whichever comes first: the welcome, an end, a closed channel or the timer.
 * Messages of other forms are passed over, and the close that redeemShareCode causes afterwards
 * changes nothing.
 */
function welcomeOf(channel: ShareChannel, timeoutMs: number): Promise<Welcome> {
  const { promise, resolve, reject } = Promise.withResolvers<Welcome>();
  channel.onMessage((message) => {
    const { data } = ToRecipient.safeParse(message, FIRST_FAULT);
    if (data?.t === "welcome") resolve(data);
    if (data?.t === "ended") reject(new Error(`The share has ended: ${data.reason}`));
  });
  channel.onClose(() => reject(new Error(NO_LONGER_VALID)));
  const late = () => reject(new Error("The sharer’s Velmora did not answer in time."));
  const timer = setTimeout(late, timeoutMs).unref();
  return promise.finally(() => clearTimeout(timer));
}
