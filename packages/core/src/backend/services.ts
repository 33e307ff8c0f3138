import type { AccountServices } from "./areas/accounts.ts";
import type { AssistantServices } from "./areas/assistants.ts";
import type { ChatServices } from "./areas/chat.ts";
import type { ClientServices } from "./areas/clients.ts";
import type { ConnectorServices } from "./areas/connectors.ts";
import type { CoopServices } from "./areas/coop.ts";
import type { DeviceServices } from "./areas/devices.ts";
import type { ExtensionServices } from "./areas/extensions.ts";
import type { FolderContentServices } from "./areas/folder-content.ts";
import type { FolderServices } from "./areas/folders.ts";
import type { JoinedSessionServices } from "./areas/joined-sessions.ts";
import type { MediaServices } from "./areas/media.ts";
import type { MediaMakerServices } from "./areas/media-makers.ts";
import type { MemoryServices } from "./areas/memory.ts";
import type { ModelServices } from "./areas/models.ts";
import type { PlanServices } from "./areas/plans.ts";
import type { ProviderSharingServices } from "./areas/provider-sharing.ts";
import type { RemoteAccessServices } from "./areas/remote-access.ts";
import type { RetentionServices } from "./areas/retention.ts";
import type { SearchServices } from "./areas/search.ts";
import type { SharingServices } from "./areas/sharing.ts";
import type { StorageServices } from "./areas/storage.ts";
import type { UpdateServices } from "./areas/updates.ts";
import type { UsageServices } from "./areas/usage.ts";
import type { BackendPlatform } from "./backend-platform.ts";
import type { Backend } from "./create-backend.ts";

/** Everything that the backend is made of. Each area declares the services that it builds. */
export interface Services
  extends StorageServices,
    AccountServices,
    DeviceServices,
    RemoteAccessServices,
    FolderServices,
    FolderContentServices,
    ClientServices,
    CoopServices,
    JoinedSessionServices,
    PlanServices,
    ModelServices,
    ProviderSharingServices,
    MediaServices,
    AssistantServices,
    ConnectorServices,
    RetentionServices,
    ExtensionServices,
    SearchServices,
    UsageServices,
    MemoryServices,
    MediaMakerServices,
    ChatServices,
    UpdateServices,
    SharingServices {
  readonly platform: BackendPlatform;
  /** There once everything else is. */
  readonly backend: Backend;
}

export interface ServiceRecord {
  /**
   * Finds each service at the moment it is asked for, so that a callback may name one that is built
   * later. Asked too early, it fails.
   */
  readonly services: Services;
  add(built: Partial<Services>): void;
}

export function serviceRecord(platform: BackendPlatform): ServiceRecord {
  const built: Partial<Services> = { platform };
  const services = new Proxy(built, {
    get(target, name) {
      if (Object.hasOwn(target, name)) return Reflect.get(target, name);
      throw new Error(
        `The service “${String(name)}” isn’t built yet. Look it up in the function that calls it.`,
      );
    },
  });
  // The proxy answers every service or throws, which its type can't tell.
  return { services: services as Services, add: (more) => void Object.assign(built, more) };
}
