import type { Area } from "./area.ts";
import { accounts } from "./areas/accounts.ts";
import { chat } from "./areas/chat.ts";
import { clients } from "./areas/clients.ts";
import { coop } from "./areas/coop.ts";
import { folders } from "./areas/folders.ts";
import { storage } from "./areas/storage.ts";

/** What the backend is made of, in the order in which it is built. */
export const areas: readonly Area[] = [storage, accounts, folders, coop, clients, chat];
