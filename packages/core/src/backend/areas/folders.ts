import type { DeviceLending } from "@velmora/protocol/device-lending";
import type { DeviceRequest } from "@velmora/protocol/device-request";
import type { WorkspaceDiff } from "@velmora/protocol/workspace-view";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { FoldersPort } from "../../agent/ports.ts";
import type { FirstVersion } from "../../checkpoints/checkpoints.ts";
import type { PermissionRules } from "../../permissions/permission-decision.ts";
import type { GlobalInstructions, InstructionReader } from "../../prompts/instruction-files.ts";
import { DeviceLinkError } from "../../workspaces/device-link-error.ts";
import type { AttachedDevice, DeviceSocket } from "../../workspaces/device-socket.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
import type { Area } from "../area.ts";
import type { Connection } from "../clients/connection.ts";
import { sshHandlers } from "../handlers/ssh.ts";
import type { Services } from "../services.ts";
import { SshPrompts } from "../ssh-prompts.ts";

export interface FolderServices {
  readonly deviceLinks: DeviceLinks;
  readonly deviceHomes: DeviceHomes;
  readonly sshPrompts: SshPrompts;
  readonly workspaces: Workspaces;
  readonly folderContent: FolderContent;
  readonly terminals: Terminals;
}

/** The computers that people's desktop apps lend to a server. */
export interface DeviceLinks {
  /** Calls back with the account whose devices came, went or changed what they lend. */
  onDevicesChanged(listener: (userId: string) => void): () => void;
  /** What a device's home folder holds for agents has changed. */
  onHomeChanged(listener: (userId: string, deviceId: string) => void): () => void;
  /** Takes a device's connection, in place of an older one. */
  attach(
    userId: string,
    deviceId: string,
    socket: DeviceSocket,
    /** `only`: the services that count, whatever else the device lends. */
    options: { readonly signInId: string; readonly only?: readonly string[] | undefined },
  ): AttachedDevice;
  /** The person's devices that are connected now, the longest connected first. */
  devices(userId: string): readonly string[];
  /** What the device does for this server now; null while it isn't connected. */
  info(userId: string, deviceId: string): LinkedDevice | null;
  /** Asks the device for something; fails with a `DeviceLinkError`. */
  request(userId: string, deviceId: string, request: DeviceRequest): Promise<unknown>;
  disconnect(userId: string, deviceId: string): void;
  /** Whether it lends the address that the person gave the provider of this id. */
  lendsAddress(userId: string, deviceId: string, providerId: string): boolean;
  /** Sends requests from that device, to the address that it lends. */
  fetchFrom(userId: string, deviceId: string, providerId: string): typeof fetch;
  /** Closes the links that were made with a sign-in which has ended. */
  closeSignedOut(isEnded: (signInId: string, userId: string) => boolean): void;
  /** Whether the device is there now and its person lets the server use this of it. */
  lends(userId: string, deviceId: string, service: string): boolean;
  close(): void;
}

export interface LinkedDevice {
  readonly services: readonly string[];
  readonly lending: DeviceLending;
}

/** The folders that people work in. What can't be opened or made fails with a `WorkspaceError`. */
export interface Workspaces {
  list(userId: string): Promise<WorkspaceSummary[]>;
  open(userId: string, id: string): Promise<Workspace>;
  /** Opens a path on the machine that holds the person's folder of this id, and keeps it in their list. */
  openFrom(userId: string, id: string, path: string): Promise<Workspace>;
  /** Both folders, if a session may move from one to the other. */
  moveTarget(userId: string, fromId: string, toId: string): ReturnType<FoldersPort["moveTarget"]>;
  /** Whether chats that need a folder can get one of their own. */
  readonly chatSandboxes: boolean;
  addChatSandbox(userId: string): Promise<WorkspaceSummary>;
  /** Makes an empty folder for one conversation: here, on a lent device or on an SSH host. */
  addScratch(
    userId: string,
    place: { readonly sshHost?: string | undefined; readonly deviceId?: string | undefined },
  ): Promise<WorkspaceSummary>;
  /** Forgets those of the scratch folders that nothing uses any more; tells whether there were any. */
  forgetScratch(userId: string, ids: readonly string[]): Promise<boolean>;
  dispose(): Promise<void>;
}

/** What an open folder says about itself, as far as the person trusts it. */
export interface FolderContent {
  /** The rules of its own settings files. */
  projectRules(workspace: Workspace, claudeCode: boolean): Promise<PermissionRules>;
  /** Adds an allow rule to them. */
  rememberProjectRule(workspace: Workspace, rule: string): Promise<void>;
  codeContext(
    workspace: Workspace,
    options: CodeContextOptions,
  ): ReturnType<FoldersPort["context"]>;
  repositorySnapshot(workspace: Workspace): ReturnType<FoldersPort["git"]>;
  /** How the files differ from these versions: all of them, or the one at the path. */
  changesSince(
    workspace: Workspace,
    versions: readonly FirstVersion[],
    path: string | null,
  ): Promise<WorkspaceDiff>;
}

export interface CodeContextOptions {
  /** What kind of folder it is, in words for the model. */
  readonly kind: string;
  readonly scratch: boolean;
  readonly additionalDirectories: readonly string[];
  /** Reads the files that hold for every folder. */
  readonly host: InstructionReader;
  /** Where `~/` leads in them. */
  readonly home: string;
  readonly globals: readonly GlobalInstructions[];
  readonly claudeCode: boolean;
}

/** What people keep for agents in the home folders of their devices, as it was last read. */
export interface DeviceHomes {
  /** Has it read anew: of one device, or of all that the person has. */
  forget(userId: string, deviceId?: string): void;
}

export interface Terminals {
  onData(listener: (owner: Connection, terminalId: string, data: string) => void): () => void;
  onExit(
    listener: (owner: Connection, terminalId: string, code: number | null) => void,
  ): () => void;
  /** The connection has closed: nobody sees its terminals any more. */
  detach(connection: Connection): void;
  close(): Promise<void>;
}

export const folders: Area = {
  wire,
  handlers: [sshHandlers],
  build: (services): FolderServices => ({
    deviceHomes: { forget: () => {} },
    sshPrompts: new SshPrompts(services),
    deviceLinks: {
      onDevicesChanged: () => () => {},
      onHomeChanged: () => () => {},
      attach: (_userId, _deviceId, socket) => {
        socket.close();
        return { receive: () => {}, closed: () => {} };
      },
      devices: () => [],
      info: () => null,
      request: async () => {
        throw new DeviceLinkError("offline", "The device is not connected.");
      },
      disconnect: () => {},
      closeSignedOut: () => {},
      lends: () => false,
      lendsAddress: () => false,
      fetchFrom: () => async () => {
        throw new Error("That computer isn’t connected.");
      },
      close: () => {},
    },
    workspaces: {
      list: async () => [],
      open: noFolder,
      openFrom: noFolder,
      moveTarget: noFolder,
      chatSandboxes: false,
      addChatSandbox: async () => {
        throw new WorkspaceError("Chats here have no sandbox.");
      },
      addScratch: async () => {
        throw new WorkspaceError(
          "Sessions without a folder need the desktop app running on this computer.",
        );
      },
      forgetScratch: async () => false,
      dispose: async () => {},
    },
    folderContent: {
      projectRules: noFolder,
      rememberProjectRule: noFolder,
      codeContext: noFolder,
      repositorySnapshot: noFolder,
      changesSince: noFolder,
    },
    terminals: {
      onData: () => () => {},
      onExit: () => () => {},
      detach: () => {},
      close: async () => {},
    },
  }),
};

function wire({ deviceLinks, deviceHomes, terminals, broadcasts }: Services): void {
  deviceLinks.onHomeChanged((userId, deviceId) => {
    deviceHomes.forget(userId, deviceId);
    broadcasts.emitToUser(userId, "extensions.changed", {});
  });
  terminals.onData(({ rpc }, terminalId, data) => rpc.emit("terminals.data", { terminalId, data }));
  terminals.onExit(({ rpc }, terminalId, code) => rpc.emit("terminals.exit", { terminalId, code }));
}

async function noFolder(): Promise<never> {
  throw new WorkspaceError("This workspace no longer exists.");
}
