/*
 * Plays device sign-in, a Copilot token endpoint and read-only repository endpoints for tests.
 * Each call of `github` makes its own set of pending device codes, which the code route fills and
 * the token route empties. Every scripted repository becomes its own group of fixed routes, built
 * once up front and merged in beside the sign-in ones. Issued access tokens are not kept anywhere,
 * so the signed-in routes look only at the form of the authorization header.
 */
import { createHash, randomBytes, randomUUID } from "node:crypto";
import type { Exchange } from "./exchange.ts";
import { asText, type JsonObject } from "./json.ts";
import { madeTarball, type ScriptedLink } from "./made-tarball.ts";
import type { Route, Service } from "./service.ts";
import type { ServiceOptions } from "./services.ts";

export interface ScriptedRepository {
  /** `owner/repo` */
  name: string;
  /** Path to content. */
  files: Record<string, string | ScriptedLink>;
  /** Branches and tags besides `main`. */
  refs?: string[];
}

/**
 * GitHub's device sign-in, with a person who enters each code at once, the token for Copilot, and
 * public repositories, each with a single commit.
 */
export function github({ repositories = [] }: ServiceOptions): Service {
  const devices = new Set<string>();
  return {
    errorBody: ({ message }) => ({ message }),
    routes: {
      "POST /login/device/code": (exchange) => {
        const code = randomUUID();
        devices.add(code);
        answerForm(exchange, {
          device_code: code,
          user_code: "ABCD-1234",
          verification_uri: "https://github.com/login/device",
          expires_in: 900,
          interval: 5,
        });
      },
      "POST /login/oauth/access_token": (exchange) => {
        const { device_code: code, grant_type: grant } = exchange.body;
        if (grant !== "urn:ietf:params:oauth:grant-type:device_code")
          return answerForm(exchange, { error: "unsupported_grant_type" });
        // `delete` checks the code and uses it up in one step, so a second exchange of the same
        // code gets `incorrect_device_code`. A missing code becomes an empty string, which the set
        // never holds because only UUIDs are added.
        if (!devices.delete(asText(code)))
          return answerForm(exchange, { error: "incorrect_device_code" });
        const token = `ghu_${randomBytes(18).toString("hex")}`;
        answerForm(exchange, { access_token: token, token_type: "bearer", scope: "read:user" });
      },
      "GET /user": (exchange) => signedIn(exchange, { login: "scripted", id: 1 }),
      "GET /copilot_internal/v2/token": (exchange) =>
        signedIn(exchange, {
          token: `tid=${randomUUID()}`,
          expires_at: Math.floor(Date.now() / 1000) + 1800,
          refresh_in: 1500,
          endpoints: { api: "https://api.individual.githubcopilot.com" },
        }),
      ...Object.assign({}, ...repositories.map(routesOf)),
    },
  };
}

function routesOf({ name, files, refs = [] }: ScriptedRepository): Service["routes"] {
  // The hash depends on the files alone, so equal files in the same key order give the same
  // commit, and any edit gives a new commit and a new archive path.
  const sha = createHash("sha1").update(JSON.stringify(files)).digest("hex");
  // For `owner/repo` this gives `repo-<sha>`, the one folder under which all files of the archive
  // lie.
  const top = `${name.replace(/^.*\//, "")}-${sha}`;
  const tarball = madeTarball(
    Object.entries(files).map(([path, content]) => [`${top}/${path}`, content]),
  );
  // Every name leads to the same commit, and the commit's own hash also resolves. The ref is one
  // encoded path segment: `feature/x` is served under `feature%2Fx`.
  const commits = ["main", sha, ...refs].map((ref): [string, Route] => [
    `GET /repos/${name}/commits/${encodeURIComponent(ref)}`,
    (exchange) => exchange.json({ sha }),
  ]);
  return {
    [`GET /repos/${name}`]: (exchange) =>
      exchange.json({ full_name: name, default_branch: "main" }),
    ...Object.fromEntries(commits),
    [`GET /${name}/tar.gz/${sha}`]: (exchange) =>
      exchange.send(200, tarball, { "content-type": "application/x-gzip" }),
  };
}

/** Any token will do, so that a test can begin with a stored sign-in. */
function signedIn(exchange: Exchange, answer: JsonObject): void {
  // Needs a scheme, a space and at least one more character, in either case: `bearer x` passes,
  // while a bare `Bearer` or no header gets 401.
  if (/^(token|Bearer) ./i.test(exchange.headers.authorization ?? "")) exchange.json(answer);
  else exchange.json({ message: "Bad credentials" }, 401);
}

/** The sign-in pages answer as a form unless JSON is asked for, and with status 200 also when they refuse. */
function answerForm(exchange: Exchange, answer: JsonObject): void {
  if (exchange.headers.accept?.includes("json")) exchange.json(answer);
  else {
    const form = new URLSearchParams();
    for (const [name, value] of Object.entries(answer)) form.set(name, String(value));
    exchange.send(200, form.toString(), { "content-type": "application/x-www-form-urlencoded" });
  }
}
