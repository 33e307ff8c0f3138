import type { AccountServices } from "./areas/accounts.ts";
import type { ChatServices } from "./areas/chat.ts";
import type { ClientServices } from "./areas/clients.ts";
import type { CoopServices } from "./areas/coop.ts";
import type { FolderServices } from "./areas/folders.ts";
import type { StorageServices } from "./areas/storage.ts";
import type { BackendPlatform } from "./backend-platform.ts";

/** Everything that the backend is made of. Each area declares the services that it builds. */
export interface Services
  extends StorageServices,
    AccountServices,
    FolderServices,
    ClientServices,
    CoopServices,
    ChatServices {
  readonly platform: BackendPlatform;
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
