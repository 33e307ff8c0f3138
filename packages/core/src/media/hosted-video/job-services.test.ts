/*
 * Puts the adapters of five job services through the same tests, each against its own fake server.
 * A row in `SERVICES` gives what differs: how the adapter is made, a request, the state of a
 * running job and, where it applies, an answer that names the job's address. The tests cover what
 * the services have in common: bearing short trouble, ending on lasting trouble, telling why no
 * job began, keeping the key to the right hosts, and stopping.
 */
import { BlackForestLabs } from "@velmora/testkit/media-server/black-forest-labs";
import { Fal } from "@velmora/testkit/media-server/fal";
import type { JobOptions } from "@velmora/testkit/media-server/job-script";
import type { MediaService } from "@velmora/testkit/media-server/media-server";
import { OpenRouterVideo } from "@velmora/testkit/media-server/openrouter-video";
import { Replicate } from "@velmora/testkit/media-server/replicate";
import { XaiVideo } from "@velmora/testkit/media-server/xai-video";
import { describe, expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { createBfl } from "./bfl.ts";
import { createFal } from "./fal.ts";
import { createOpenRouterVideo } from "./openrouter-video.ts";
import { createReplicate } from "./replicate.ts";
import { type CreateJobs, trialJobs } from "./trial-jobs.ts";
import { createXaiVideo } from "./xai-video.ts";

interface JobService {
  readonly preset: string;
  readonly create: CreateJobs;
  /**
   * `stopped` counts the jobs ended at the service. It is undefined for a service where that isn't
   * checked.
   */
  readonly Service: new (options: JobOptions) => MediaService & { readonly stopped?: number };
  readonly request: Partial<ImageRequest>;
  /** What a look at a running job shows. */
  readonly running: object;
  /** The answer to a job, which names this address for it. */
  readonly taken?: (url: string) => object;
}

const video = { seconds: 5 };

const SERVICES: readonly JobService[] = [
  {
    preset: "fal",
    create: createFal,
    Service: Fal,
    request: { model: "fal-ai/flux/schnell" },
    running: { status: "IN_PROGRESS" },
    // Both addresses are needed, or the adapter would end with its complaint about missing ones
    // before checking any host.
    taken: (url) => ({ status_url: url, response_url: url }),
  },
  {
    preset: "replicate",
    create: createReplicate,
    Service: Replicate,
    request: { model: "black-forest-labs/flux-schnell" },
    running: { status: "processing" },
    taken: (get) => ({ status: "starting", urls: { get } }),
  },
  {
    preset: "bfl",
    create: createBfl,
    Service: BlackForestLabs,
    request: { model: "flux-2-pro" },
    running: { status: "Pending" },
    taken: (polling_url) => ({ polling_url }),
  },
  {
    preset: "openrouter-video",
    create: createOpenRouterVideo,
    Service: OpenRouterVideo,
    request: { model: "maker/film", video },
    running: { status: "in_progress" },
    taken: (polling_url) => ({ polling_url }),
  },
  {
    preset: "xai-video",
    create: createXaiVideo,
    Service: XaiVideo,
    request: { model: "grok-imagine-video", video },
    running: { status: "pending" },
  },
];

// A new row gets every test below, save the one on addresses, which is left out where `taken` is
// missing.
describe.each(SERVICES)("$preset", ({ preset, create, Service, request, running, taken }) => {
  // Builds a new service, runs one job to its end and gathers the events. `more` overrides parts
  // of the row's request.
  const ends = async (options: JobOptions, more: Partial<ImageRequest> = {}) => {
    const service = new Service(options);
    const { adapter, server } = await trialJobs(preset, create, service);
    return {
      service,
      server,
      events: await allOf(adapter.generate(madeRequest({ ...request, ...more }))),
    };
  };
  const look = (status: number, json: object = {}) => ({ status, json });
  const busy = look(503, { message: "Overloaded" });
  const lost = { hangsUp: true } as const;

  test("a job goes on while its service is busy or out of reach for a moment", async () => {
    // Five troubled looks, a good one, then five more. Ten in all are borne, though six in a row
    // end a job in the next test, so a good look has to start the count anew.
    const looks = [busy, busy, lost, lost, busy, look(200, running), busy, busy, busy, busy, lost];
    const { events } = await ends({ looks });
    expect(events).toContainEqual({ type: "progress" });
    // One result and no second: the trouble didn't lead to the job being reported twice.
    expect(events.filter(({ type }) => type === "image" || type === "video")).toHaveLength(1);
    expect(events.at(-1)).toEqual({ type: "finish", reason: "done" });
  });

  test("a job ends with its service, and isn't one to pay for again", async () => {
    const lasting = [
      [busy, "provider_busy"],
      [lost, "provider_offline"],
    ] as const;
    // `retryable` is false although the trouble may pass, because the job has been taken on and
    // another try would start a second one.
    for (const [trouble, code] of lasting) {
      const { events } = await ends({ looks: Array(6).fill(trouble) });
      expect(events.at(-1)).toMatchObject({ error: { code, retryable: false } });
    }
    // Here a single look is enough. If the 404 were borne like a 503, the job would go on past it.
    const gone = await ends({ looks: [look(404)] });
    expect(gone.events.at(-1)).toMatchObject({ reason: "error" });
  });

  test("what keeps a job from starting is told", async () => {
    const flagged = { message: "The prompt was flagged by moderation." };
    // Each row pairs a first answer, or a wrong key, with a part of the finish. Unlike above, a
    // busy service is retryable here, as no job has begun yet.
    const answers: readonly (readonly [JobOptions, object])[] = [
      [{ answers: [look(422, flagged)] }, { reason: "refused" }],
      [{ answers: [busy] }, { error: { code: "provider_busy", retryable: true } }],
      [
        { answers: [look(200)] },
        { error: { message: expect.stringContaining("sent no image: ") } },
      ],
      [{ apiKey: "other" }, { error: { code: "provider_auth" } }],
    ];
    for (const [options, finish] of answers) {
      expect((await ends(options)).events.at(-1)).toMatchObject(finish);
    }
  });

  test.runIf(taken)("the key goes to nobody else's address", async () => {
    const json = taken?.("https://elsewhere.example/1");
    const { events, server } = await ends({ answers: [{ json }] });
    const message = "Painter pointed at an address Velmora won't send the key to.";
    expect(events.at(-1)).toMatchObject({ error: { message, retryable: false } });
    // The last request is the one that started the job, so the foreign address was never called.
    expect(server.log.at(-1)?.method).toBe("POST");
  });

  test("a stopped job ends at once, at its service too where that can be", async () => {
    const stop = new AbortController();
    // Far more looks than the test needs, so that the job can't finish by itself before it is
    // stopped.
    const service = new Service({ looks: Array(1000).fill(look(200, running)) });
    const { adapter } = await trialJobs(preset, create, service);
    const events = adapter.generate(madeRequest({ ...request, signal: stop.signal }));
    for await (const event of events) {
      // Stopped from within the loop, once the job is known to be running at the service.
      if (event.type === "progress") stop.abort();
      if (event.type === "finish") expect(event.reason).toBe("aborted");
    }
    if (service.stopped !== undefined) expect(service.stopped).toBe(1);
  });
});
