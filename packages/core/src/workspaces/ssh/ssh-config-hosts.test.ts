/*
 * Checks which host names are read from an SSH configuration in a temporary home.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialFolder } from "../../trial-folder.ts";
import { sshConfigHosts } from "./ssh-config-hosts.ts";

test("hosts are those named in the configuration, without patterns", async () => {
  const home = trialFolder();
  expect(await sshConfigHosts(home)).toEqual([]);
  mkdirSync(join(home, ".ssh"));
  // Covers a repeated name, patterns, a negation, a lower-case keyword, a Windows line end, a Host
  // line without names, and HostName, which must not count as Host.
  const config =
    "Host web-1  web-2 db-* !web-3\n  HostName 10.0.0.1\n\n\thost web-1 lab\r\nHost\nUser ada\n";
  writeFileSync(join(home, ".ssh", "config"), config);
  expect(await sshConfigHosts(home)).toEqual(["web-1", "web-2", "lab"]);
});
