/*
 * Creates accounts by invitation: the admin's window makes a code for a role, and a window without
 * a token accepts it. They go one after another, so they are created in the list's order, by which
 * `writePast` later ranks people.
 */
import type { Backend } from "@velmora/core/backend/create-backend";
import { openWindow, type Window } from "../open-window.ts";

export const PASSWORD = "correct horse battery";

const people = [
  { username: "grace", name: "Grace Hopper", role: "admin" },
  { username: "alan", name: "Alan Turing", role: "user" },
  { username: "katherine", name: "Katherine Johnson", role: "user" },
] as const;

/** Others than the admin, who came by invites. */
export async function invitePeople(backend: Backend, admin: Window): Promise<void> {
  for (const { role, ...person } of people) {
    const { code: invite } = await admin.call("invites.create", { role });
    const window = openWindow(backend);
    const account = { ...person, password: PASSWORD, invite, clientKind: "web" } as const;
    await window.call("auth.acceptInvite", account);
    window.close();
  }
}
