/** The two ends of a share's room at the relay. */
import { type GuestChannel, joinRoom } from "../../relay/guest-channel.ts";
import { type HostRoom, openHostRoom } from "../../relay/host-room.ts";
import type { HostRoomOptions } from "../../relay/host-room-options.ts";
import type { JoinRoomOptions } from "../../relay/join-room-options.ts";

export type ShareRoom = Pick<HostRoom, "onPeer" | "setPsks" | "close">;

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

export const joinShare = ({ name, version, ...room }: JoinShareOptions): Promise<ShareChannel> =>
  joinRoom({ ...room, hello: { name, version } });
