import type { RoomSecrets } from "./gateway-deps.ts";
import type { Mirror } from "./mirror.ts";

/** Beside what opens the room, and deleted with it. */
export const choiceSecretId = (pskSecret: string) => `${pskSecret}-model`;

/** Knows again which model of their own the person chose in the session before the backend started. */
export async function recallChoice(
  { lending, membership }: Mirror,
  secrets: Pick<RoomSecrets, "get">,
): Promise<void> {
  lending.choice ??= (await secrets.get(choiceSecretId(membership.pskSecret))) ?? null;
}

export async function keepChoice(
  { lending, membership }: Mirror,
  secrets: Pick<RoomSecrets, "set" | "delete">,
): Promise<void> {
  const id = choiceSecretId(membership.pskSecret);
  if (lending.choice === null) secrets.delete(id);
  else await secrets.set(id, lending.choice);
}
