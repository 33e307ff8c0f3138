/*
 * Fetches a scripted package as an npm client would: first the latest record, then the tarball
 * that the record names. `server.fetch` brings requests for the registry's public address to the
 * local server.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { startModelServer } from "./model-server.ts";

test("tells a package's latest version and holds a tarball of its files", async () => {
  const name = "@tools/cli-linux-x64";
  const packages = [{ name, version: "2.0.1", files: { claude: "#!/bin/sh\n", "a/b.txt": "b" } }];
  await using server = await startModelServer({ packages });
  const registry = "https://registry.npmjs.org";
  const record = await server.fetch(`${registry}/${name.replace("/", "%2f")}/latest`);
  const { version, dist } = (await record.json()) as {
    version: string;
    dist: { tarball: string; integrity: string };
  };
  expect(version).toBe("2.0.1");
  // The link must keep the registry's host, or the second fetch would not be brought here.
  expect(dist.tarball.startsWith(`${registry}/`)).toBe(true);
  const tarball = Buffer.from(await (await server.fetch(dist.tarball)).arrayBuffer());
  expect(`sha512-${createHash("sha512").update(tarball).digest("base64")}`).toBe(dist.integrity);
  const listed = execFileSync("tar", ["-tvzf", "-"], { input: tarball, encoding: "utf8" });
  // The sizes prove the contents: 10 bytes for the script with its newline, 1 for "b".
  expect(listed).toMatch(/^-rwxr-xr-x.* 10 .*package\/claude\n.* 1 .*package\/a\/b.txt\n$/);
});
