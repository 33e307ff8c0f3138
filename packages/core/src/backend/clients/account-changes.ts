import type { UserSummary } from "@velmora/protocol/accounts";
import type { Services } from "../services.ts";

/** Lets the access guard judge each client's next call by the account as it is now. */
export function refreshClients({ connections }: Services, user: UserSummary): void {
  for (const connection of connections) connection.accountChanged(user);
}

export function announceAccount(services: Services, user: UserSummary): void {
  refreshClients(services, user);
  services.broadcasts.emitToUser(user.id, "account.changed", user);
}
