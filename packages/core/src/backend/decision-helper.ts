import type { DecisionModels } from "../agent/tool-services.ts";
import type { Services } from "./services.ts";

/** What answers the system's own small questions; null while admins don't want that, or nothing can. */
export function decisionHelper({ decisions, settings }: Services): DecisionModels | null {
  return settings.effective.decisions.helpers && decisions.ready() ? decisions : null;
}
