/*
 * Turns the server's messages about one job into events and, at the end, a verdict. Live messages
 * and the entries of a history record pass through the same reading method, so both are understood
 * alike. Along the way it remembers what each node wrote, what was last said to be loading and
 * when the current sampler began. The pictures are complete only once the job has ended.
 */
import type { MessageError } from "@velmora/protocol/messages";
import { arr, num, rec, str } from "../../loose-values.ts";
import type { ImageEvent, ImageInstance } from "../media-adapter.ts";
import { type ComfyFile, outputImages } from "./comfy-client.ts";
import { executionError, interruptedError } from "./comfy-errors.ts";
import { type ComfyPlan, classOf } from "./comfy-graph.ts";

type Data = Readonly<Record<string, unknown>>;

/** How a job ended by the server's word. */
export type Verdict = "done" | MessageError;

interface Reading {
  readonly events: readonly ImageEvent[];
  /** Once the job has ended. */
  readonly ended?: Verdict | undefined;
}

/**
 * The run of progress messages from one node, against which the remaining time is measured.
 */
interface Pass {
  readonly node: string;
  readonly startedAt: number;
  readonly firstStep: number;
}

const NOTHING: Reading = { events: [] };

/**
 * Reads what the server says about one job: as it comes over the socket, and as the job's history
 * keeps it.
 */
export class JobWatch {
  readonly #instance: ImageInstance;
  readonly #promptId: string;
  readonly #plan: ComfyPlan;
  readonly #now: () => number;
  readonly #outputs = new Map<string, readonly ComfyFile[]>();
  /**
   * Set by the first progress message and never cleared, so no loading events come after it.
   */
  #isSampling = false;
  /**
   * What was announced last. Several nodes in a row that load the same thing give one event.
   */
  #loading: string | undefined;
  #pass: Pass | undefined;

  constructor(instance: ImageInstance, promptId: string, plan: ComfyPlan, now: () => number) {
    this.#instance = instance;
    this.#promptId = promptId;
    this.#plan = plan;
    this.#now = now;
  }

  get hasOutputs(): boolean {
    return this.#outputs.size > 0;
  }

  /** The job's results, or all that it wrote when the node for them wrote nothing. */
  get images(): readonly ComfyFile[] {
    return this.#outputs.get(this.#plan.output) ?? [...this.#outputs.values()].flat();
  }

  read(type: string, data: Data): Reading {
    const job = str(data.prompt_id);
    // A message without a job's id is read as this job's.
    if (job !== undefined && job !== this.#promptId) return NOTHING;
    switch (type) {
      case "executing":
        // Only an explicit null means the end; a missing node is ignored further on.
        return data.node === null ? { events: [], ended: "done" } : this.#executing(data.node);
      case "progress":
        return this.#progress(data);
      case "executed":
        this.#wrote(data.node, data.output);
        return NOTHING;
      case "execution_success":
        return { events: [], ended: "done" };
      case "execution_error":
        return { events: [], ended: executionError(this.#instance, data) };
      case "execution_interrupted":
        return { events: [], ended: interruptedError(this.#instance) };
      default:
        return NOTHING;
    }
  }

  readHistory({ outputs, status }: Data): Verdict {
    // Outputs are kept first, so they are there even when the messages below end in an error.
    for (const [node, output] of Object.entries(rec(outputs))) this.#wrote(node, output);
    for (const message of arr(rec(status).messages)) {
      if (!Array.isArray(message)) continue;
      const { ended } = this.read(str(message[0]) ?? "", rec(message[1]));
      // A "done" among the messages is passed over, since only an error changes the verdict. A
      // record without one counts as done.
      if (typeof ended === "object") return ended;
    }
    return "done";
  }

  #executing(node: unknown): Reading {
    if (this.#isSampling || typeof node !== "string") return NOTHING;
    const what = loadingWhat(classOf(this.#plan.graph, node));
    if (what === undefined || what === this.#loading) return NOTHING;
    this.#loading = what;
    return { events: [{ type: "loading", what }] };
  }

  #progress(data: Data): Reading {
    const value = num(data.value);
    const max = num(data.max);
    // A max of zero is refused too, as it would be divided by below.
    if (value === undefined || !max) return NOTHING;
    this.#isSampling = true;
    const node = str(data.node) ?? "";
    // Another node starts a new measurement, so the pace of one sampler doesn't distort the
    // estimate for the next.
    if (this.#pass?.node !== node) {
      this.#pass = { node, startedAt: this.#now(), firstStep: value };
    }
    const { startedAt, firstStep } = this.#pass;
    const { samplers } = this.#plan;
    const place = samplers.indexOf(node);
    // Zero for a node's first message, which therefore carries no estimate. From step 1 to step 5
    // of 20 in 8 seconds, 4 steps took 2 seconds each, and the 15 left give 30000 ms. The fraction
    // spans all samplers: the second of two at step 10 of 20 stands at (1 + 0.5) / 2 = 0.75.
    const done = value - firstStep;
    return {
      events: [
        {
          type: "progress",
          step: value,
          steps: max,
          ...(samplers.length > 1 &&
            place >= 0 && { fraction: (place + value / max) / samplers.length }),
          ...(done > 0 && {
            etaMs: Math.round(((this.#now() - startedAt) / done) * (max - value)),
          }),
        },
      ],
    };
  }

  #wrote(node: unknown, output: unknown): void {
    const files = outputImages(output);
    // Outputs without pictures aren't kept, so hasOutputs tells of real files only.
    if (typeof node === "string" && files.length > 0) this.#outputs.set(node, files);
  }
}

/**
 * The first match wins, so the order matters: CLIPLoader, VAELoader and LoraLoader would all match
 * the last pattern as well.
 */
const LOADING: readonly (readonly [className: RegExp, what: string])[] = [
  [/CLIP|TextEncode/, "the text encoder"],
  [/VAELoader/, "the VAE"],
  [/Lora/, "the LoRA"],
  [/Loader|Sampler/, "the model"],
];

const loadingWhat = (className: string): string | undefined =>
  LOADING.find(([pattern]) => pattern.test(className))?.[1];
