/*
 * Runs DeviceRepo on an in-memory database with a clock set by hand, to show that a device row is
 * keyed by account and device id together.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../store/open-database.ts";
import { DeviceRepo } from "./device-repo.ts";

test("a device belongs to each account that registers it, and keeps its sign-in", () => {
  const database = openDatabase(":memory:");
  database.exec(`
    INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
      VALUES ('ada', 'ada', 'user', '', 1, 1), ('bob', 'bob', 'user', '', 1, 1)`);
  let now = 1;
  const devices = new DeviceRepo(database, () => now);
  const laptop = { id: "d1", name: "Laptop", platform: "linux" };
  devices.register("ada", laptop, "sign-in");
  devices.register("bob", laptop);
  now = 2;
  devices.register("ada", { id: "d2", name: "Phone", platform: "ios" });
  now = 3;
  // Registered again without a sign-in, so the stored one stays, as does the creation time of 1.
  const renamed = devices.register("ada", { ...laptop, name: "Desk" });
  expect(renamed).toMatchObject({ name: "Desk", createdAt: 1, lastSeenAt: 3, signInId: "sign-in" });

  expect(devices.list("ada", "d2", (id) => id === "d1")).toEqual([
    { ...laptop, name: "Desk", createdAt: 1, lastSeenAt: 3, current: false, online: true },
    expect.objectContaining({ id: "d2", current: true, online: false }),
  ]);
  // The first removal hands back the sign-in. The second finds no row and answers null, while the
  // other account's row with the same id stays.
  expect(devices.remove("ada", "d1")).toEqual({ signInId: "sign-in" });
  expect(devices.remove("ada", "d1")).toEqual({ signInId: null });
  expect(devices.list("bob", null, () => false)).toMatchObject([{ id: "d1", name: "Laptop" }]);
});
