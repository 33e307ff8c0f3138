/** Fits the context of a provider's models into its memory budget, and says how that went. */
import type { ContextCalculation, ContextUnsized } from "@velmora/protocol/models";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { budgetBytes, estimateContextResult } from "../known-models/context-estimator.ts";
import type { ListedModel } from "../model-adapter.ts";

/**
 * The settings that the calculation depends on; the tests pass just these, without a whole
 * provider config.
 */
type Budget = Pick<ProviderConfig, "type" | "vramGiB" | "parallelRequests" | "modelsAtOnce">;

/**
 * hostBytes is the part of modelBytes that the server keeps in system memory, outside the budget.
 */
interface Weights {
  readonly modelBytes: number;
  readonly hostBytes?: number | undefined;
}

/**
 * Each path returns the model itself or a copy, so the caller's model isn't changed. Only a
 * successful estimate touches contextLength; the others add just a calculation that says why there
 * is none.
 */
export function calculated(model: ListedModel, provider: Budget): ListedModel {
  const { vramGiB, parallelRequests, modelsAtOnce } = provider;
  // A budget of zero counts as none, and the model then carries no calculation at all.
  if (!vramGiB) return model;
  if (provider.type !== "ollama") {
    const detail =
      "Only Ollama models are sized from a memory budget; this server sets its own context.";
    return { ...model, calculation: { state: "not-applicable", detail } };
  }
  const { contextEstimate } = model;
  // Without an estimate there is nothing to compute from, so contextUnsized has to supply the
  // explanation.
  if (!contextEstimate) {
    return { ...model, calculation: unsizedCalculation(model.contextUnsized) };
  }
  const result = estimateContextResult({
    ...contextEstimate,
    vramGiB,
    parallelRequests,
    modelsAtOnce,
  });
  // A result holds either tokens or a reason, and this check tells the two apart.
  if ("tokens" in result) {
    const { tokens } = result;
    const detail = hostDetail(contextEstimate);
    const calculation: ContextCalculation = { state: "calculated", ...(detail && { detail }) };
    // The figure is stored twice because applyOverrides replaces contextLength alone:
    // calculatedContextLength still tells what was worked out here.
    return { ...model, contextLength: tokens, calculatedContextLength: tokens, calculation };
  }
  // "fit" means that the settings were usable but the weights leave too little room. Any other
  // reason is put down to the settings, such as half a model loaded at once.
  if (result.reason === "fit") {
    const detail = tooLargeDetail(vramGiB, modelsAtOnce, contextEstimate);
    return { ...model, calculation: { state: "too-large", detail } };
  }
  const detail =
    "The memory settings of this provider are not valid, so its memory use can’t be worked out.";
  return { ...model, calculation: { state: "unsupported", detail } };
}

function unsizedCalculation(unsized: ContextUnsized | undefined): ContextCalculation {
  // No record at all means that nobody has asked the server yet, which is a case of its own. There
  // is no default, so a new reason needs its own case here.
  switch (unsized?.reason) {
    case undefined:
      return {
        state: "pending",
        detail:
          "Not worked out yet. Use Calculate context to read its size and metadata from the server.",
      };
    case "size":
      return {
        state: "unknown-size",
        detail:
          "The server didn’t say how large its weights are, so its memory use can’t be worked out.",
      };
    case "metadata":
      return {
        state: "unsupported",
        detail:
          "The server wouldn’t show this model’s metadata, so its memory use can’t be worked out.",
      };
    case "architecture":
      return {
        state: "unsupported",
        detail: `Velmora can’t read the memory use of the ${unsized.architecture ?? "model’s"} architecture from its metadata, so no context is calculated.`,
      };
  }
}

/** Undefined when all of the weights count. */
function hostDetail({ modelBytes, hostBytes }: Weights): string | undefined {
  const counted = budgetBytes(modelBytes, hostBytes);
  if (counted === modelBytes) return undefined;
  // With 30 GB of weights and 20 GB of them in system memory, this says that 20 GB of its 30 GB
  // are the table and 10 GB count.
  return `${gigabytes(modelBytes - counted)} of its ${gigabytes(modelBytes)} is a lookup table the server keeps in system memory, so ${gigabytes(counted)} count against the memory budget.`;
}

function tooLargeDetail(
  vramGiB: number,
  modelsAtOnce: number | undefined,
  { modelBytes, hostBytes }: Weights,
): string {
  // The sentence names the weights that count, not the full size, and mentions the table only if
  // it made a difference.
  const counted = budgetBytes(modelBytes, hostBytes);
  const without = counted < modelBytes ? " (without the table kept in system memory)" : "";
  // One model at a time is the plain case and isn't worth a remark.
  const shared =
    modelsAtOnce && modelsAtOnce > 1 ? ` (shared by ${modelsAtOnce} models loaded at once)` : "";
  // The budget is in GiB and is converted to bytes first: 24 × 1024³ is about 25.77 × 10⁹, shown
  // as 25.8 GB, the same unit as the weights beside it.
  return `Its weights are ${gigabytes(counted)}${without}, which leaves too little of the ${gigabytes(vramGiB * 1024 ** 3)} memory budget${shared} for a usable context. Raise the budget or pick a smaller model.`;
}

/** Of 10⁹ bytes, as the sizes of models are told elsewhere. */
function gigabytes(bytes: number): string {
  // Rounds to tenths and drops a trailing zero: 40.04 × 10⁹ bytes become 400 tenths, shown as "40
  // GB".
  return `${Math.round(bytes / 1e8) / 10} GB`;
}
