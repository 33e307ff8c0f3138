/*
 * Fetches a GitHub repository's files at one commit into a new temporary folder. The API first
 * settles the branch, if no ref was given, and then the commit's hash; only after that is the
 * folder made and the archive unpacked into it. Failed requests and archives end as
 * `InstallError`, with the folder removed again. On success the folder belongs to the caller,
 * whose disposal deletes it.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { SERVICES } from "@velmora/protocol/build";
import { z } from "zod";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { networkFailure } from "../../http/network-code.ts";
import { messageOf } from "../../message-of.ts";
import { InstallError } from "./install-error.ts";
import { isName, type Repository } from "./repository-source.ts";
import { unpack } from "./unpack.ts";

/** A repository's files at one commit. Whoever asked for them disposes of them. */
export interface Download extends AsyncDisposable {
  readonly folder: string;
  readonly commit: string;
}

const Branch = z.object({ default_branch: z.string() });
const Commit = z.object({ sha: z.string().regex(/^[0-9a-f]{7,64}$/) });

/** Public repositories only: no sign-in is sent. */
export async function downloadRepo(repository: Repository, fetch: HttpFetch): Promise<Download> {
  // Marketplaces name repositories too, and the names become part of addresses.
  if (!isName(repository.owner) || !isName(repository.repo)) throw notFound(repository);
  const ref = repository.ref ?? (await ask(repository, "", Branch, fetch)).default_branch;
  // Encoding keeps a ref in one path segment: `feature/x` is asked for as `/commits/feature%2Fx`.
  const path = `/commits/${encodeURIComponent(ref)}`;
  // The archive is asked for by this hash and not by the ref, so the files match the reported
  // commit even if the branch moves in between.
  const { sha: commit } = await ask(repository, path, Commit, fetch);
  const folder = await mkdtemp(join(tmpdir(), "velmora-download-"));
  // A file that was just being written when the download broke off may still come.
  const remove = () => rm(folder, { recursive: true, force: true, maxRetries: 5 });
  try {
    await downloadInto(folder, repository, commit, fetch);
  } catch (error) {
    // The caller gets no `Download` to dispose of in this case, so the folder has to go here.
    await remove();
    throw error;
  }
  return { folder, commit, [Symbol.asyncDispose]: remove };
}

async function ask<Answer>(
  { owner, repo }: Repository,
  path: string,
  schema: z.ZodType<Answer>,
  fetch: HttpFetch,
): Promise<Answer> {
  const url = `${SERVICES.gitHub.api}/repos/${owner}/${repo}${path}`;
  const headers = { accept: "application/vnd.github+json" };
  const response = await fetch(url, { headers }).catch(unreachable);
  if (response.status === 404) throw notFound({ owner, repo });
  // A body that isn't JSON becomes null, which neither schema accepts, so it ends in the status
  // error below, as does a successful answer of the wrong shape.
  const answer = schema.safeParse(await response.json().catch(() => null));
  if (response.ok && answer.success) return answer.data;
  throw new InstallError(`GitHub answered ${response.status}.`);
}

async function downloadInto(
  folder: string,
  { owner, repo }: Repository,
  commit: string,
  fetch: HttpFetch,
): Promise<void> {
  const name = `${owner}/${repo}`;
  const url = `${SERVICES.gitHub.archives}/${name}/tar.gz/${commit}`;
  const { ok, status, body } = await fetch(url).catch(unreachable);
  if (!ok || !body) throw new InstallError(`Downloading ${name} failed (${status}).`);
  // Unpacking fails in two ways: it rejects for a broken archive or a failed write, and answers
  // false when the size limit is passed.
  const isWhole = await unpack(body, folder).catch((error) => {
    throw new InstallError(`Downloading ${name} failed (${wordsFor(error)}).`);
  });
  if (!isWhole) throw new InstallError(`${name} is larger than 100 MB unpacked.`);
}

const notFound = ({ owner, repo }: Repository) =>
  new InstallError(`${owner}/${repo} wasn't found (or is private).`);

function unreachable(error: unknown): never {
  throw new InstallError(`Can't reach GitHub: ${wordsFor(error)}.`);
}

const wordsFor = (error: unknown) => networkFailure(error) ?? messageOf(error);
