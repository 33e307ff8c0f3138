/*
 * Holds the hosted picture services to one shared contract: the same tests run for each preset
 * against its scripted server. A success must give one picture and then a finish, and failures
 * must come out with the same codes and wording whichever service is behind them.
 */
import { Bedrock } from "@velmora/testkit/media-server/bedrock";
import { ChatGptImages } from "@velmora/testkit/media-server/chatgpt-images";
import { Gemini } from "@velmora/testkit/media-server/gemini";
import { HuggingFace } from "@velmora/testkit/media-server/hugging-face";
import { Ideogram } from "@velmora/testkit/media-server/ideogram";
import type { MediaService } from "@velmora/testkit/media-server/media-server";
import { MistralImages } from "@velmora/testkit/media-server/mistral-images";
import { OpenRouterImages } from "@velmora/testkit/media-server/openrouter-images";
import type { ScriptedAnswer } from "@velmora/testkit/media-server/scripted-answers";
import { Stability } from "@velmora/testkit/media-server/stability";
import { describe, expect, test } from "vitest";
import { allOf, madeRequest } from "../made-media.ts";
import type { ImageRequest } from "../media-adapter.ts";
import { trialHosted } from "./trial-hosted.ts";

/**
 * Key and token are both optional, so that one call can set up services that sign in either way.
 */
type Service = new (options: {
  readonly apiKey?: string;
  readonly token?: string;
  readonly answers?: readonly ScriptedAnswer[];
}) => MediaService;

const SERVICES: readonly (readonly [preset: string, model: string, Service: Service])[] = [
  ["gemini", "gemini-3-pro-image", Gemini],
  ["openrouter", "painter", OpenRouterImages],
  ["chatgpt", "chatgpt-plan-image", ChatGptImages],
  ["mistral-images", "image_generation", MistralImages],
  ["ideogram", "ideogram-4", Ideogram],
  ["huggingface", "maker/painter", HuggingFace],
  ["stability", "stable-image-core", Stability],
  ["bedrock", "stability.stable-image-core-v1:1", Bedrock],
];

describe.each(SERVICES)("%s", (preset, model, Service) => {
  // The adapter is made anew on each call, but a service passed in again goes on with its
  // remaining answers.
  const ends = async (service: MediaService, more: Partial<ImageRequest> = {}) => {
    const { adapter } = await trialHosted(preset, service);
    return allOf(adapter.generate(madeRequest({ model, ...more })));
  };

  test("makes a picture", async () => {
    const events = await ends(new Service({}));
    expect(events.filter(({ type }) => type === "image")).toHaveLength(1);
    expect(events.at(-1)).toEqual({ type: "finish", reason: "done" });
  });

  test("tells why there is none", async () => {
    const message = "The prompt was flagged by moderation.";
    // Used up in order, one for each call below: a refusal, a busy service, and a success with
    // nothing in it.
    const answers = [
      { status: 422, json: { message } },
      { status: 503, json: { message: "Overloaded" } },
      { json: {} },
    ];
    const service = new Service({ answers });
    expect(await ends(service)).toEqual([
      {
        type: "finish",
        reason: "refused",
        error: {
          code: "provider_refused",
          message: `Painter refused this: ${message}`,
          retryable: false,
        },
      },
    ]);
    expect(await ends(service)).toMatchObject([
      { reason: "error", error: { code: "provider_busy", retryable: true } },
    ]);
    // A full stop or a colon may follow, as some services give a reason and others don't.
    expect(await ends(service)).toMatchObject([
      { error: { message: expect.stringMatching(/^Painter sent no image[.:]/), retryable: false } },
    ]);
    // The server now expects another key than the adapter sends.
    expect(await ends(new Service({ apiKey: "other", token: "other" }))).toMatchObject([
      { error: { code: "provider_auth" } },
    ]);
    // The signal is aborted before the start, and the abort has to be the only event, not an
    // error.
    expect(await ends(service, { signal: AbortSignal.abort() })).toEqual([
      { type: "finish", reason: "aborted" },
    ]);
  });
});
