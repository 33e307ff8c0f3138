/** The two ends of a share's room at the relay. */
import { type GuestChannel, joinRoom } from "../../relay/guest-channel.ts";
import { type HostRoom, openHostRoom } from "../../relay/host-room.ts";
import type { HostRoomOptions } from "../../relay/host-room-options.ts";
import type { JoinRoomOptions } from "../../relay/join-room-options.ts";

export type ShareRoom = Pick<HostRoom, "onPeer" | "onRelayState" | "setPsks" | "close">;

export type ShareChannel = Pick<
  GuestChannel,
  "remoteKey" | "send" | "onMessage" | "onClose" | "onHost" | "onReconnected" | "close"
>;

export type JoinShareOptions = Omit<JoinRoomOptions, "hello" | "onStatus"> & {
  readonly name: string;
  readonly version: string;
};

export const openShareRoom = (options: HostRoomOptions): Promise<ShareRoom> =>
  openHostRoom(options);

export async function joinShare({
  name,
  version,
  ...room
}: JoinShareOptions): Promise<ShareChannel> {
  const channel = await joinRoom({ ...room, hello: { name, version } });
  // The sharer begins with all the models that they lend.
  channel.letIn();
  return channel;
}
