import { join } from "node:path";
import { ClaudeCode } from "../../claude-code/claude-code.ts";
import { ChatGptAuth } from "../../providers/chatgpt/chatgpt-auth.ts";
import { CopilotAuth } from "../../providers/copilot/copilot-auth.ts";
import { OpenRouterConnect } from "../../providers/sign-in/openrouter-connect.ts";
import type { Area } from "../area.ts";
import { planHandlers } from "../handlers/plans.ts";
import type { Services } from "../services.ts";

/** The sign-ins to services whose models the backend may use. */
export interface PlanServices {
  readonly chatGpt: ChatGptAuth;
  readonly copilot: CopilotAuth;
  readonly claudeCode: ClaudeCode;
  readonly openRouter: OpenRouterConnect;
}

export const plans: Area = { build, handlers: [planHandlers] };

function build(services: Services): PlanServices {
  const { platform, fetch, secrets, blobs } = services;
  const { surface, dataDir, env, logger } = platform;
  return {
    chatGpt: new ChatGptAuth({ fetch, secrets, port: portFrom(env.VELMORA_CHATGPT_CALLBACK_PORT) }),
    copilot: new CopilotAuth({ fetch, secrets }),
    claudeCode: new ClaudeCode({
      dir: join(dataDir, "claude-code"),
      // Unlike all others, its downloads keep to this client when the host brings its own.
      fetch: globalThis.fetch,
      env,
      desktop: surface === "desktop",
      readBlob: (sha256) => blobs.read(sha256),
      log: logger.info,
    }),
    openRouter: new OpenRouterConnect({
      fetch,
      surface,
      save: (draft) => services.providers.save(draft),
    }),
  };
}

/** Undefined for a text that names no port. */
function portFrom(text = ""): number | undefined {
  const port = Number(text);
  return text !== "" && port >= 0 ? port : undefined;
}
