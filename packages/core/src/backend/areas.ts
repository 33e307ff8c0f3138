import type { Area } from "./area.ts";
import { accounts } from "./areas/accounts.ts";
import { assistants } from "./areas/assistants.ts";
import { chat } from "./areas/chat.ts";
import { clients } from "./areas/clients.ts";
import { connectors } from "./areas/connectors.ts";
import { coop } from "./areas/coop.ts";
import { devices } from "./areas/devices.ts";
import { extensions } from "./areas/extensions.ts";
import { folderContent } from "./areas/folder-content.ts";
import { folders } from "./areas/folders.ts";
import { joinedSessions } from "./areas/joined-sessions.ts";
import { media } from "./areas/media.ts";
import { mediaMakers } from "./areas/media-makers.ts";
import { memory } from "./areas/memory.ts";
import { models } from "./areas/models.ts";
import { plans } from "./areas/plans.ts";
import { providerSharing } from "./areas/provider-sharing.ts";
import { remoteAccess } from "./areas/remote-access.ts";
import { reports } from "./areas/reports.ts";
import { retention } from "./areas/retention.ts";
import { search } from "./areas/search.ts";
import { sharing } from "./areas/sharing.ts";
import { storage } from "./areas/storage.ts";
import { updates } from "./areas/updates.ts";
import { usage } from "./areas/usage.ts";

/** What the backend is made of, in the order in which it is built. */
export const areas: readonly Area[] = [
  storage,
  accounts,
  devices,
  remoteAccess,
  folders,
  folderContent,
  coop,
  joinedSessions,
  clients,
  plans,
  models,
  providerSharing,
  media,
  assistants,
  connectors,
  retention,
  extensions,
  search,
  usage,
  memory,
  mediaMakers,
  chat,
  updates,
  sharing,
  reports,
];
