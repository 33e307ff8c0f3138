/*
 * Puts the backend together from its areas and returns the small surface through which a shell or
 * server uses it. createBackend builds the services, starts them, wraps the areas' handlers in the
 * access guard and only then offers connect, so each client is served by the guarded set. The
 * methods of the returned object mostly pass the shared services on to functions in other modules.
 * Whoever creates a backend also has to call dispose on it.
 */
import type { DeviceInfo } from "@velmora/protocol/device-link";
import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import type { AccountService, AuthInfo } from "../accounts/account-service.ts";
import type { Oidc } from "../accounts/oidc.ts";
import type { Passkeys } from "../accounts/passkeys.ts";
import type { AttachedDevice, DeviceSocket } from "../workspaces/device-socket.ts";
import { areas } from "./areas.ts";
import { type BackendPlatform, isLocal } from "./backend-platform.ts";
import {
  type BlobContent,
  blobSource,
  readBlob,
  readBlobFor,
  type StoredBlob,
} from "./blob-reads.ts";
import { guardHandlers } from "./clients/access-guard.ts";
import { type ClientOptions, connectClient } from "./clients/connect-client.ts";
import { linkDevice } from "./clients/link-device.ts";
import { type DisposeOptions, dispose } from "./dispose.ts";
import { wireEvents } from "./events.ts";
import { finishSignIn } from "./finish-sign-in.ts";
import type { BackendHandlers } from "./handler-family.ts";
import { type ServiceRecord, type Services, serviceRecord } from "./services.ts";
import { start } from "./start.ts";

export interface Backend {
  readonly accounts: AccountService;
  readonly passkeys: Passkeys;
  readonly oidc: Oidc;
  /** The sign-in behind a token. */
  authenticate(token: string): AuthInfo | null;
  /** Serves a client until the returned function is called. */
  connect(transport: MessageTransport, options: ClientOptions): () => void;
  /** Takes what a person's device lends to a server; null when its sign-in doesn't allow it. */
  linkDevice(socket: DeviceSocket, token: string, device: DeviceInfo): AttachedDevice | null;
  /** Answers why signing in to another service failed, or null; for the page that tells it. */
  finishSignIn(params: URLSearchParams, userId: string | null): Promise<string | null>;
  /** Ends a sign-in everywhere. */
  logout(signInId: string): void;
  /** For the shell, when the person has proved to the operating system who they are. */
  removeScreenLock(): Promise<void>;
  readBlob(sha256: string): Promise<BlobContent | undefined>;
  readBlobFor(userId: string, sha256: string): Promise<BlobContent | undefined>;
  blobSource(userId: string, sha256: string): Promise<StoredBlob | undefined>;
  dispose(options?: DisposeOptions): Promise<void>;
}

/**
 * The order matters: start gets services that are fully built and wired, and handlers are made
 * from them after it. If a step throws, the promise rejects and the caller gets no backend to
 * dispose of.
 */
export async function createBackend(platform: BackendPlatform): Promise<Backend> {
  const { services, add } = await buildServices(platform);
  await start(services);
  const handlers = guardHandlers(allHandlers(services), services);
  const backend: Backend = {
    accounts: services.accounts,
    passkeys: services.passkeys,
    oidc: services.oidc,
    authenticate: (token) => services.accounts.authenticate(token),
    connect: (transport, options) => connectClient(services, handlers, transport, options),
    linkDevice: (socket, token, device) => linkDevice(services, socket, token, device),
    finishSignIn: (params, userId) => finishSignIn(services, params, userId),
    logout: (signInId) => logout(services, signInId),
    removeScreenLock: () => removeScreenLock(services),
    readBlob: (sha256) => readBlob(services, sha256),
    readBlobFor: (userId, sha256) => readBlobFor(services, userId, sha256),
    blobSource: (userId, sha256) => blobSource(services, userId, sha256),
    dispose: (options) => dispose(services, options),
  };
  // The finished backend joins the service record before networkShare starts, so that it can be
  // found there from then on.
  add({ backend });
  await services.networkShare.start();
  return backend;
}

/**
 * Works in two passes. Areas are built one after another, each given the services so far, so an
 * area may use at build time only what earlier ones added, and the order of the list counts. The
 * wire pass runs when all are built, which lets areas that need each other be connected. Events
 * are wired last.
 */
export async function buildServices(platform: BackendPlatform): Promise<ServiceRecord> {
  const record = serviceRecord(platform);
  for (const area of areas) record.add(await area.build(record.services));
  for (const area of areas) area.wire?.(record.services);
  wireEvents(record.services);
  return record;
}

/**
 * Merges the handlers of every area into one object. An area without handlers adds nothing, and if
 * two families define the same name, the later one wins. The result isn't guarded yet:
 * createBackend does that.
 */
export function allHandlers(services: Services): Partial<BackendHandlers> {
  const families = areas.flatMap(({ handlers = [] }) => handlers);
  return Object.assign({}, ...families.map((family) => family(services)));
}

/**
 * The sign-in is ended in accounts before the broadcast, so whoever reacts to it finds it already
 * gone. The predicate matches this one id, which leaves the person's other sign-ins alone.
 */
function logout({ accounts, broadcasts }: Services, signInId: string): void {
  accounts.logout(signInId);
  broadcasts.signInsEnded((ended) => ended === signInId);
}

/**
 * On a platform that isn't local this does nothing and still resolves. Otherwise the lock is
 * removed first, and what that returns is what gets broadcast.
 */
async function removeScreenLock({ platform, screenLock, broadcasts }: Services): Promise<void> {
  if (isLocal(platform)) broadcasts.lockChanged(await screenLock.removeTrusted());
}
