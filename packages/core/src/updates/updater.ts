/*
 * Speaks HTTP with the updater service, showing it the shared secret. `status` turns failures into
 * a view with an error, so callers need no catch, while `pull` and `update` throw a
 * `ServerUpdateError` for what they can't take as an outcome. All three go through `#request`,
 * which adds the secret and the time limit.
 */
import { ServerUpdateJob } from "@velmora/protocol/server-updates";
import type { Clock } from "../clock.ts";
import { isRecord, parseJson, rec, str, strings } from "../loose-values.ts";
import { messageOf } from "../message-of.ts";
import { withoutTrailingSlashes } from "../providers/http/api-url.ts";
import { ServerUpdateError } from "./server-update-error.ts";
import { UpdaterSecret } from "./updater-secret.ts";

export interface UpdaterDeps {
  readonly url: string;
  readonly secretFile: string;
  readonly fetch: typeof fetch;
  readonly clock: Pick<Clock, "timeout">;
}

export type UpdaterView =
  | {
      readonly ok: true;
      readonly job: ServerUpdateJob;
      readonly features: readonly string[];
      /** Of the image that this server runs. */
      readonly image: string | undefined;
      readonly isSourceBuild: boolean;
    }
  | { readonly ok: false; readonly error: string };

/**
 * Also limits the lookup of newer versions.
 */
export const REQUEST_TIMEOUT_MS = 5_000;
/** This server's name in the compose project. */
const SERVICE = "velmora";

/** The service beside a server that can replace it by a newer one. */
export class Updater {
  readonly #deps: UpdaterDeps;
  readonly #secret: UpdaterSecret;

  constructor(deps: UpdaterDeps) {
    this.#deps = deps;
    this.#secret = new UpdaterSecret(deps.secretFile);
  }

  async status(): Promise<UpdaterView> {
    // `as const` keeps `ok` the literal false by which the view's two shapes are told apart.
    const failed = (error: string) => ({ ok: false, error }) as const;
    try {
      const answer = await this.#request("GET", "/status");
      // Read before the status is looked at, so no answer is left with an open body.
      const body = await answer.text();
      if (answer.status === 401) return failed(WRONG_SECRET);
      if (!answer.ok) return failed(`The updater answered ${answer.status}.`);
      const { services, job, features } = rec(parseJson(body));
      const service = rec(services)[SERVICE];
      if (!isRecord(service)) return failed(NO_SERVICE);
      // An answer whose job doesn't fit the schema fails as a whole, since the status shown to
      // admins relies on its shape.
      const known = ServerUpdateJob.safeParse(job);
      if (!known.success) return failed(this.#unreachable("its answer tells of no job"));
      return {
        ok: true,
        job: known.data,
        features: strings(features),
        image: str(service.image),
        isSourceBuild: service.source === true,
      };
    } catch (error) {
      // Covers an unreadable secret file as well as network errors and the time limit.
      return failed(this.#unreachable(messageOf(error)));
    }
  }

  /** Gets the images of a newer version, without installing it. */
  async pull(version: string | undefined): Promise<"started" | "running" | "unsupported"> {
    const answer = await this.#post("/pull", { version });
    // An updater that doesn't know this path can't download ahead. That is an answer for the
    // caller, not an error.
    if (answer.status === 404) return "unsupported";
    if (answer.status === 409) return "running";
    if (!answer.ok) throw refusal(answer);
    return "started";
  }

  /** Replaces this server. @param pulled the images are there already */
  async update(pulled: boolean, version: string | undefined): Promise<void> {
    // `pull=false` tells the updater to skip the download. Without it the parameter is left out,
    // not sent as true.
    const answer = await this.#post("/update", { pull: pulled ? "false" : undefined, version });
    // With 409 an update is on its way.
    if (!answer.ok && answer.status !== 409) throw refusal(answer);
  }

  async #post(
    path: string,
    query: Readonly<Record<string, string | undefined>>,
  ): Promise<UpdaterAnswer> {
    // Undefined values are dropped and the others escaped: with the images there and version
    // 1.0.0, the query is "?pull=false&version=1.0.0".
    const fields = Object.entries(query).flatMap(([name, value]) =>
      value === undefined ? [] : `${name}=${encodeURIComponent(value)}`,
    );
    const search = fields.length > 0 ? `?${fields.join("&")}` : "";
    try {
      const answer = await this.#request("POST", path + search);
      // The body is read inside the try, so a connection that breaks midway gets the same error as
      // one that never opened.
      return { ok: answer.ok, status: answer.status, body: await answer.text() };
    } catch (error) {
      throw new ServerUpdateError("updater_failed", this.#unreachable(messageOf(error)));
    }
  }

  async #request(method: string, path: string): Promise<Response> {
    const { url, fetch, clock } = this.#deps;
    // Awaited before the timer starts, so reading or making the secret takes nothing from the
    // request's time.
    const headers = { Authorization: `Bearer ${await this.#secret.read()}` };
    const signal = clock.timeout(REQUEST_TIMEOUT_MS);
    return fetch(withoutTrailingSlashes(url) + path, { method, headers, signal });
  }

  #unreachable(why: string): string {
    return `The updater can’t be reached at ${this.#deps.url}: ${why}`;
  }
}

interface UpdaterAnswer {
  readonly ok: boolean;
  readonly status: number;
  readonly body: string;
}

/**
 * Status 422 stands for a source build, others for a failed updater. An empty error text falls
 * back to the status, too.
 */
function refusal({ status, body }: UpdaterAnswer): ServerUpdateError {
  const message = str(rec(parseJson(body)).error) || `The updater answered ${status}.`;
  return new ServerUpdateError(status === 422 ? "source_build" : "updater_failed", message);
}

const WRONG_SECRET =
  "The updater refused this server’s secret: both must mount the same `updater-secret` volume.";
const NO_SERVICE = "The updater found no `velmora` service in its compose project.";
