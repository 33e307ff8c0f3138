import type { ModelAdapter } from "./model-adapter.ts";

/** An adapter's operations as a plain record, of which a layer around it replaces some. */
export function adapterOperations(adapter: ModelAdapter): ModelAdapter {
  return {
    type: adapter.type,
    listModels: adapter.listModels.bind(adapter),
    health: adapter.health.bind(adapter),
    stream: adapter.stream.bind(adapter),
    countTokens: adapter.countTokens?.bind(adapter),
    serverLimits: adapter.serverLimits?.bind(adapter),
    refreshModel: adapter.refreshModel?.bind(adapter),
    modelsStamp: adapter.modelsStamp?.bind(adapter),
    planUsage: adapter.planUsage?.bind(adapter),
    forUser: adapter.forUser?.bind(adapter),
  };
}
