import type { Area } from "./area.ts";
import { accounts } from "./areas/accounts.ts";
import { assistants } from "./areas/assistants.ts";
import { chat } from "./areas/chat.ts";
import { clients } from "./areas/clients.ts";
import { connectors } from "./areas/connectors.ts";
import { coop } from "./areas/coop.ts";
import { folders } from "./areas/folders.ts";
import { models } from "./areas/models.ts";
import { retention } from "./areas/retention.ts";
import { sharing } from "./areas/sharing.ts";
import { storage } from "./areas/storage.ts";
import { usage } from "./areas/usage.ts";

/** What the backend is made of, in the order in which it is built. */
export const areas: readonly Area[] = [
  storage,
  accounts,
  folders,
  coop,
  clients,
  models,
  assistants,
  connectors,
  retention,
  usage,
  chat,
  sharing,
];
