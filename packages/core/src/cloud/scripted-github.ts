/*
 * Plays GitHub in memory: tests fill its public fields, hand its `fetch` to the code under test
 * and then look at `requests` and `wish`. A request for the site goes to `#signIn`; one for the
 * API needs a known token and is then answered by the first matching route. Codespaces move
 * through scripted `states` as they are read, so waiting can be tested without a real machine.
 */
import type { Codespace } from "./github-records.ts";

/**
 * `last_used_at` is replaced because `Codespace` holds the parsed number, while the service must
 * send the text that GitHub would.
 */
export interface ScriptedCodespace extends Partial<Omit<Codespace, "last_used_at">> {
  readonly name: string;
  readonly last_used_at?: string | null;
  /** What each read answers in turn; the last one stays. */
  readonly states?: string[];
}

interface Route {
  readonly method: string;
  readonly path: RegExp;
  answer(request: ScriptedRequest): Response | Promise<Response>;
}

export interface ScriptedRequest {
  readonly method: string;
  readonly path: string;
  readonly query: URLSearchParams;
  readonly body: string;
}

const refused = (status: number, message: string) => Response.json({ message }, { status });

/** For tests: GitHub, as far as codespaces need it. It refuses what the real one refuses. */
export class ScriptedGitHub {
  /**
   * Method and path in order of arrival, without the query, such as "GET /user/repos". Refused
   * requests are listed as well.
   */
  readonly requests: string[] = [];
  /** The tokens that it accepts, with what classic ones may do. */
  readonly tokens = new Map<string, { readonly login: string; readonly scopes?: string }>([
    ["ghp_ada-token", { login: "ada", scopes: "repo, codespace" }],
  ]);
  /** What polls for a device's access answer in turn. */
  readonly polls: Readonly<Record<string, unknown>>[] = [];
  readonly codespaces: ScriptedCodespace[] = [];
  readonly repos: Readonly<Record<string, unknown>>[] = [];
  /** Null where the repository's machines can't be listed. */
  machines: Readonly<Record<string, unknown>>[] | null = [];
  /** The last wish for a new codespace. */
  wish: unknown;

  readonly fetch: typeof fetch = async (input, init) => {
    const request = new Request(input, init);
    const url = new URL(request.url);
    const { method } = request;
    this.requests.push(`${method} ${url.pathname}`);
    const asked = {
      method,
      path: url.pathname,
      query: url.searchParams,
      body: await request.text(),
    };
    if (url.origin === "https://github.com") return this.#signIn(asked, request.headers);
    // Any other host fails as an unreachable one does with Node's `fetch`: by a rejection, not a
    // response.
    if (url.origin !== "https://api.github.com") throw new TypeError("fetch failed");

    const token = this.tokens.get(
      request.headers.get("authorization")?.slice("Bearer ".length) ?? "",
    );
    if (!token) return refused(401, "Bad credentials");
    if (url.pathname === "/user") {
      // The header is left out altogether for a token without `scopes`; an empty header would read
      // as a classic token that may do nothing.
      const headers = token.scopes === undefined ? {} : { "x-oauth-scopes": token.scopes };
      return Response.json({ login: token.login }, { headers });
    }
    const route = this.#routes.find(
      (candidate) => candidate.method === method && candidate.path.test(url.pathname),
    );
    return route?.answer(asked) ?? refused(404, "Not Found");
  };

  /**
   * The answers read the public fields only when a request arrives, so a test may change them at
   * any time before.
   */
  readonly #routes: readonly Route[] = [
    {
      method: "GET",
      path: /^\/user\/codespaces$/,
      answer: () => Response.json({ codespaces: this.codespaces.map((one) => this.#record(one)) }),
    },
    {
      method: "GET",
      path: /^\/user\/codespaces\/[^/]+$/,
      answer: ({ path }) => {
        const found = this.#find(path);
        if (!found) return refused(404, "Not Found");
        // The record is made before the state moves on, so this read still shows the old one. With
        // "Queued" and "Available", the first read answers "Queued" and every later one
        // "Available". Listing doesn't move the states.
        const record = this.#record(found);
        if (found.states && found.states.length > 1) found.states.shift();
        return Response.json(record);
      },
    },
    {
      method: "POST",
      path: /^\/user\/codespaces\/[^/]+\/(start|stop)$/,
      // Starting and stopping leave the states alone; a test scripts what the reads after them
      // show.
      answer: ({ path }) =>
        this.#find(path) ? Response.json({}, { status: 200 }) : refused(404, "Not Found"),
    },
    {
      method: "DELETE",
      path: /^\/user\/codespaces\/[^/]+$/,
      answer: ({ path }) => {
        const found = this.#find(path);
        if (!found) return refused(404, "Not Found");
        this.codespaces.splice(this.codespaces.indexOf(found), 1);
        // The body is empty, which `Codespaces.api` must cope with.
        return new Response("", { status: 202 });
      },
    },
    {
      method: "GET",
      path: /^\/repos\/[^/]+\/[^/]+\/codespaces\/machines$/,
      // With `machines` set to null this fails, and `Codespaces.open` goes on without naming a
      // machine.
      answer: () =>
        this.machines ? Response.json({ machines: this.machines }) : refused(500, "Oops"),
    },
    {
      method: "POST",
      path: /^\/repos\/[^/]+\/[^/]+\/codespaces$/,
      answer: ({ path, body }) => {
        this.wish = JSON.parse(body);
        // "/repos/ada/app/codespaces" splits into "", "repos", "ada", "app" and "codespaces", so
        // the owner is the third part and the name the fourth.
        const [, , owner, name = ""] = path.split("/");
        const repository = { name, full_name: `${owner}/${name}` };
        // The answer to the creation shows "Queued" without using it up, so the first read says
        // "Queued" again and the second "Available".
        const made = { name: "new-space", repository, states: ["Queued", "Available"] };
        this.codespaces.push(made);
        return Response.json(this.#record(made), { status: 202 });
      },
    },
    {
      method: "GET",
      path: /^\/user\/repos$/,
      answer: ({ query }) => {
        const [page, size] = [Number(query.get("page")), Number(query.get("per_page"))];
        // Pages count from 1: page 2 at a size of 100 gives the entries from 100 up to, but not
        // including, 200.
        return Response.json(this.repos.slice((page - 1) * size, page * size));
      },
    },
  ];

  #find(path: string): ScriptedCodespace | undefined {
    // In "/user/codespaces/x/start" the name is the part at index 3, with or without an action
    // behind it. It is decoded because the client encodes it.
    const name = decodeURIComponent(path.split("/")[3] ?? "");
    return this.codespaces.find((one) => one.name === name);
  }

  /**
   * `states` is taken out so that it doesn't appear in the answer. The given fields come last and
   * override the defaults, so an explicit `state` wins over the scripted ones.
   */
  #record({ states = ["Available"], ...codespace }: ScriptedCodespace): object {
    return {
      display_name: null,
      repository: { name: "app", full_name: "ada/app" },
      state: states[0],
      machine: null,
      idle_timeout_minutes: 30,
      last_used_at: null,
      ...codespace,
    };
  }

  #signIn({ path, body }: ScriptedRequest, headers: Headers): Response {
    const form = new URLSearchParams(body);
    const isForm = headers.get("content-type") === "application/x-www-form-urlencoded";
    if (!isForm || form.get("client_id") !== "our-app") return refused(404, "Not Found");
    if (path === "/login/device/code") {
      return Response.json({
        device_code: "device-1",
        user_code: "ABCD-1234",
        verification_uri: "https://github.com/login/device",
        expires_in: 900,
        interval: 5,
      });
    }
    if (
      form.get("device_code") !== "device-1" ||
      !form.get("grant_type")?.endsWith("device_code")
    ) {
      return Response.json({ error: "incorrect_device_code" });
    }
    // Once the scripted polls are used up, the person counts as not having entered the code yet.
    return Response.json(this.polls.shift() ?? { error: "authorization_pending" });
  }
}
