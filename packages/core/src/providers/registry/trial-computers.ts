import { DeviceRepo } from "../../accounts/device-repo.ts";
import type { Database } from "../../store/database.ts";

/** For tests: Ada and the admin Eve, who each have a computer "laptop", and what these lend. */
export function trialComputers() {
  /** What the computers lend now, and the way that each request took: person, computer, server. */
  const lent = new Set<string>();
  const routes = new Set<string>();
  return {
    lent,
    routes,
    lends: (...route: readonly string[]) => lent.has(route.join("/")),
    fetch: (...route: readonly string[]): typeof fetch => {
      return (...request) => {
        routes.add(route.join("/"));
        return fetch(...request);
      };
    },
  };
}

export function addPeople(database: Database): void {
  const users = `INSERT INTO users (id, username, role, password_hash, created_at, updated_at)
    VALUES (?1, ?1, ?2, '', 0, 0)`;
  database.run(users, "ada", "user");
  database.run(users, "eve", "admin");
  const devices = new DeviceRepo(database);
  devices.register("ada", { id: "laptop", name: "Ada’s laptop", platform: "macOS" });
  devices.register("eve", { id: "laptop", name: "Not hers", platform: "ios" });
}
