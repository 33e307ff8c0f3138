/*
 * Changes one setting through a trial backend, as a server and as a desktop, and reads the
 * activity log back.
 */
import { expect, test } from "vitest";
import { trialBackend } from "../handlers/trial-backend.ts";

test("a server keeps what its admins changed, and a desktop's own backend doesn't", async () => {
  for (const surface of ["web", "desktop"] as const) {
    const { person, services, errors } = await trialBackend({ surface });
    const admin = await person("ada");
    const path = ["reports", "enabled"];
    await admin.call("settings.set", { path, value: false });
    // This call fails, so it leaves no entry: the server's log names ada once, not twice.
    await expect(admin.call("settings.set", { path, value: "no" })).rejects.toThrow();
    await services.audit.idle();
    const { events } = await admin.call("audit.list", {});
    const changes = events.filter(({ kind }) => kind === "settings.changed");
    expect(changes.map(({ actor }) => actor)).toEqual(surface === "web" ? ["ada"] : []);
    expect(errors).toEqual([]);
  }
});
