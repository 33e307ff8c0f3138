/*
 * Checks that a download which fails while its archive is fetched or unpacked rejects with the
 * expected words and leaves the temporary folder empty. The stubbed fetch lets both lookups
 * succeed, so only the archive's answer differs between cases.
 */
import { randomBytes } from "node:crypto";
import { readdirSync } from "node:fs";
import { madeTarball } from "@velmora/testkit/model-server/made-tarball";
import { expect, onTestFinished, test, vi } from "vitest";
import { trialFolder } from "../../trial-folder.ts";
import { downloadRepo } from "./download-repo.ts";

/**
 * Hex carries four bits a character, so these 600,000 characters can't compress below about
 * 300,000 bytes, and a cut at 200,000 falls inside the archive.
 */
const random = randomBytes(300_000).toString("hex");
const whole = madeTarball([
  ["tools/a/big.bin", random],
  ["tools/b.md", "b"],
]);

test.each<[what: string, archive: Response, failure: string]>([
  ["breaks off", new Response(whole.subarray(0, 200_000)), "failed (zlib: unexpected end of file)"],
  [
    "is too large",
    new Response(madeTarball([["t/0", "0".repeat(105_000_000)]])),
    "is larger than 100 MB unpacked.",
  ],
  [
    "can’t be written as it is",
    new Response(
      madeTarball([
        ["t/a/b", "x"],
        ["t/a", "y"],
      ]),
    ),
    "Downloading octo/tools failed (",
  ],
  ["is no archive", new Response("<html>"), "Downloading octo/tools failed ("],
  ["is refused", new Response("", { status: 429 }), "Downloading octo/tools failed (429)."],
])("a download that %s fails, and leaves nothing", async (_what, archive, failure) => {
  const temporary = trialFolder();
  // `tmpdir()` reads this variable on POSIX systems at each call, which puts the download where
  // the test can list it.
  vi.stubEnv("TMPDIR", temporary);
  onTestFinished(() => void vi.unstubAllEnvs());
  const fetch = async (url: string | URL | Request) => {
    const isArchive = String(url).includes("/tar.gz/");
    return isArchive ? archive : Response.json({ default_branch: "main", sha: "a".repeat(40) });
  };
  await expect(downloadRepo({ owner: "octo", repo: "tools" }, fetch)).rejects.toThrow(failure);
  expect(readdirSync(temporary)).toEqual([]);
});
