/**
 * Decision models: small models that answer questions of a fixed form about a piece of state with
 * probabilities instead of free text.
 */
import { z } from "zod";
import { AbsoluteUrl } from "./absolute-url.ts";
import { SERVICES } from "./build.ts";

/** For one question. */
export const DECISION_MAX_OPTIONS = 255;
export const DECISION_MAX_LEVELS = 10;
export const DECISION_MAX_QUESTIONS = 64;

// ---- Questions ----

export const DecisionQuestionType = z.enum(["yesno", "choice", "score"]);
export type DecisionQuestionType = z.infer<typeof DecisionQuestionType>;

export const DecisionOption = z.object({
  value: z.string().trim().min(1).max(200),
  description: z.string().max(4000).optional(),
});
export type DecisionOption = z.infer<typeof DecisionOption>;

export const DecisionQuestion = z
  .object({
    name: z
      .string()
      .regex(
        /^[A-Za-z0-9._-]{1,100}$/,
        'A question name is up to 100 letters, digits, ".", "_" or "-".',
      ),
    type: DecisionQuestionType,
    instructions: z.string().trim().min(1).max(20_000),
    /** A choice's options, or a score's levels from the lowest up. */
    options: z.array(DecisionOption).max(DECISION_MAX_OPTIONS).optional(),
    /** What a yes or a no means, where the question leaves it open. */
    yes: z.string().max(4000).optional(),
    no: z.string().max(4000).optional(),
  })
  .superRefine(({ type, options = [] }, context) => {
    const refuse = (message: string) =>
      context.addIssue({ code: "custom", path: ["options"], message });
    if (type === "choice" && options.length < 2) refuse("A choice needs at least two options.");
    if (type === "score" && (options.length < 2 || options.length > DECISION_MAX_LEVELS)) {
      refuse("A score needs 2 to 10 levels.");
    }
    if (type === "yesno" && options.length > 0) refuse("A yes-or-no question has no options.");
    if (repeats(options.map((option) => option.value))) refuse("Two options have the same name.");
  });
export type DecisionQuestion = z.infer<typeof DecisionQuestion>;

/** What a decision is about. */
export const DecisionState = z.union([
  z.string().max(400_000),
  z.record(z.string(), z.unknown()),
  z.array(z.unknown()),
]);
export type DecisionState = z.infer<typeof DecisionState>;

export const DecideInput = z.object({
  state: DecisionState,
  questions: z
    .array(DecisionQuestion)
    .min(1)
    .max(DECISION_MAX_QUESTIONS)
    .refine((questions) => !repeats(questions.map((question) => question.name)), {
      message: "Two questions have the same name.",
    }),
  /** The id of the decision model to ask; only admins may name one. */
  source: z.string().max(400).optional(),
});
export type DecideInput = z.infer<typeof DecideInput>;

function repeats(names: string[]): boolean {
  return new Set(names).size < names.length;
}

// ---- Answers ----

/** Every option or level, in the question's order. */
const probabilities = z.array(z.object({ value: z.string(), probability: z.number() }));
/** From 0 to 1; null when the service reports none. */
const confidence = z.number().nullable();

export const DecisionAnswer = z.discriminatedUnion("type", [
  z.object({ type: z.literal("yesno"), name: z.string(), probability: z.number() }),
  z.object({
    type: z.literal("choice"),
    name: z.string(),
    choice: z.string(),
    confidence,
    probabilities,
  }),
  z.object({
    type: z.literal("score"),
    name: z.string(),
    /** The expected level, a fraction that lies between two of them. */
    score: z.number(),
    /** The likeliest level, from 0. */
    level: z.int(),
    confidence,
    probabilities,
  }),
  /** The service declined to answer, or gave nothing usable. */
  z.object({ type: z.literal("refusal"), name: z.string() }),
]);
export type DecisionAnswer = z.infer<typeof DecisionAnswer>;

/** A decision model that can be asked. */
export const DecisionSource = z.object({
  /** "text:" or "service:" with the provider's or service's id, a colon and the model. */
  id: z.string(),
  label: z.string(),
  provider: z.string(),
  /** Served from this computer or the local network. */
  local: z.boolean(),
});
export type DecisionSource = z.infer<typeof DecisionSource>;

export const DecideResult = z.object({
  answers: z.array(DecisionAnswer),
  source: DecisionSource,
  /** In the service's own naming. */
  model: z.string(),
  ms: z.number(),
  usage: z.object({ inputTokens: z.int(), outputTokens: z.int() }),
});
export type DecideResult = z.infer<typeof DecideResult>;

// ---- Services that only make decisions ----

/** The request format that a service answers. */
export const DecisionServiceType = z.enum(["systemone", "openai-decisions"]);
export type DecisionServiceType = z.infer<typeof DecisionServiceType>;

const serviceId = z.string().regex(/^[a-z0-9][a-z0-9-]{0,62}$/);
const serviceName = z.string().trim().min(1).max(80);
const presetKey = z.string().max(40);

export const DecisionServiceConfig = z.object({
  id: serviceId,
  name: serviceName,
  type: DecisionServiceType.default("systemone"),
  /** Without its trailing "/v1". */
  baseUrl: AbsoluteUrl,
  /** A reference to the secret that holds the key. */
  apiKey: z.string().optional(),
  /** Absent or empty: the service is asked for its list. */
  models: z.array(z.string().min(1).max(200)).max(50).optional(),
  preset: presetKey.optional(),
  enabled: z.boolean().default(true),
});
export type DecisionServiceConfig = z.infer<typeof DecisionServiceConfig>;

/** A service to test or save. Here `apiKey` is the key itself; without one the saved key stays. */
export const DecisionServiceDraft = z.object({
  /** Absent for a new one. */
  id: serviceId.optional(),
  name: serviceName,
  type: DecisionServiceType.default("systemone"),
  baseUrl: z.string().trim().pipe(AbsoluteUrl),
  apiKey: z.string().trim().max(2000).optional(),
  models: z.array(z.string().trim().min(1).max(200)).max(50).optional(),
  preset: presetKey.optional(),
});
export type DecisionServiceDraft = z.infer<typeof DecisionServiceDraft>;

export const DecisionServiceTest = z.object({
  ok: z.boolean(),
  models: z.array(z.string()),
  ms: z.number().optional(),
  error: z.string().optional(),
});
export type DecisionServiceTest = z.infer<typeof DecisionServiceTest>;

export interface DecisionServicePreset {
  readonly key: string;
  readonly name: string;
  readonly type: DecisionServiceType;
  readonly baseUrl: string;
  /** The page where people get a key. */
  readonly keyUrl?: string | undefined;
  readonly models?: readonly string[];
  readonly help: string;
}

export const DECISION_SERVICE_PRESETS: readonly DecisionServicePreset[] = [
  {
    key: "typesafe",
    name: "TypeSafe Jev",
    type: "systemone",
    baseUrl: SERVICES.typeSafe.api,
    keyUrl: SERVICES.typeSafe.keys || undefined,
    models: ["jev-latest"],
    help: "Jev, the decision model this format comes from. About a tenth of a second; you pay for what it reads.",
  },
  {
    key: "decisionmodels",
    name: "Decision Models",
    type: "systemone",
    baseUrl: SERVICES.decisionModels.api,
    keyUrl: SERVICES.decisionModels.keys || undefined,
    models: ["s1-fast", "s1-pro"],
    help: "Open-weight decision models in Jev’s format, with servers in the EU.",
  },
  {
    key: "custom",
    name: "Another System One server",
    type: "systemone",
    baseUrl: "",
    help: "Any server that answers POST /v1/systemone: llama.cpp’s llama-server, NVIDIA Dynamo, your own.",
  },
];

// ---- What clients show ----

/**
 * What decision models do in Auto mode: nothing, judge beside the reviewer so that the two can be
 * compared, or let actions run that they are sure of.
 */
export const DecisionAutoMode = z.enum(["off", "compare", "approve"]);
export type DecisionAutoMode = z.infer<typeof DecisionAutoMode>;

/** How the decision model fared against the reviewer. */
export const DecisionComparison = z.object({
  checked: z.int(),
  bothAllowed: z.int(),
  /** It would have run them, and the reviewer refused. */
  wronglyAllowed: z.int(),
  leftToReviewer: z.int(),
  /** Ran on its approval alone. */
  approved: z.int(),
  medianMs: z.number().nullable(),
  since: z.number(),
  /** The last wrongly allowed actions, newest first. */
  misses: z.array(
    z.object({ at: z.number(), tool: z.string(), summary: z.string(), verdict: z.string() }),
  ),
});
export type DecisionComparison = z.infer<typeof DecisionComparison>;

export const DecisionStatus = z.object({
  enabled: z.boolean(),
  /** What decisions use now. */
  source: DecisionSource.nullable(),
  /** The rest is for admins: others get no candidates and no choice. */
  sources: z.array(DecisionSource),
  chosen: z.string().nullable(),
  comparison: DecisionComparison.optional(),
  /** Services that couldn't be asked for their models. */
  problems: z.array(z.object({ provider: z.string(), error: z.string() })).optional(),
  /** Text providers whose models may make decisions. */
  providers: z.array(z.object({ id: z.string(), name: z.string() })).optional(),
});
export type DecisionStatus = z.infer<typeof DecisionStatus>;
