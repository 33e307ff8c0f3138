/*
 * Has the server fit models' contexts into memory again, for all models or for one, and reports
 * the outcome in a toast. Both ways wait for the server's answer first and then invalidate the
 * cached queries, so that lists show the new sizes. The wording comes from calculationSummary for
 * all models and from calculateResultText for one.
 */
import type { ModelInfo } from "@velmora/protocol/models";
import { RpcError, RpcErrorCode } from "@velmora/protocol/rpc/jsonrpc";
import type { ProviderConfig } from "@velmora/protocol/settings";
import { toast } from "sonner";
import { describeError } from "../../../client/describe-error.ts";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";
import { calculationSummary } from "./calculation-summary.ts";
import { calculateResultText } from "./context-calculation.ts";

const readAgain = (...keys: (readonly string[])[]) =>
  Promise.all(keys.map((queryKey) => queryClient.invalidateQueries({ queryKey })));

/** Fits the contexts of all models into their providers' memory, and tells what came of it. */
export async function calculateAllContexts(providers: readonly ProviderConfig[]): Promise<void> {
  try {
    // The refresh comes before the list, so that the list already carries its results.
    const statuses = await rpcClient.call("providers.refresh", {});
    const models = await rpcClient.call("models.list", {});
    await readAgain(queryKeys.models, queryKeys.providers);
    const nameOf = (id: string) => providers.find((provider) => provider.id === id)?.name ?? id;
    // Personal models and those marked unavailable stay out of the count; one whose `available` is
    // undefined still counts.
    const { tone, title, description } = calculationSummary(
      models.filter(({ personal, available }) => !personal && available !== false),
      providers.some(({ enabled, vramGiB }) => enabled && vramGiB !== undefined),
      statuses.filter(({ ok }) => !ok).map(({ providerId }) => nameOf(providerId)),
    );
    toast[tone](title, { description });
  } catch (error) {
    toastError(error);
  }
}

export function calculateContext(model: ModelInfo, name: string): void {
  // The list is invalidated after a failure too, and the toast keeps loading until that is done.
  const working = calculated(model)
    .then((result) => calculateResultText(result, name))
    .finally(() => readAgain(queryKeys.models));
  toast.promise(working, {
    loading: `Calculating the context of ${name}…`,
    success: (text) => text,
    error: (error) => describeError(error).message,
  });
}

async function calculated({ ref, providerId }: ModelInfo): Promise<ModelInfo | undefined> {
  try {
    return await rpcClient.call("models.calculate", { ref });
  } catch (error) {
    // An older server works its models out only when it reads their list.
    if (!(error instanceof RpcError && error.code === RpcErrorCode.MethodNotFound)) throw error;
    await rpcClient.call("providers.refresh", { id: providerId });
    const models = await rpcClient.call("models.list", {});
    // Undefined when the provider no longer lists the model, which calculateResultText puts into
    // words.
    return models.find((model) => model.ref === ref);
  }
}
