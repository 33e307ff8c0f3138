/*
 * Gathers the tools for the person's computer and defines three of them here: the list of apps,
 * the screenshot and the taking or returning of control. They share one set of deps and keep no
 * state of their own, so what is granted and who has control is known to the computer alone. Each
 * run goes through orError, which turns a failure on the way into an error text for the model.
 */
import { z } from "zod";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { createComputerAccessTool } from "./access-tool.ts";
import { createComputerActionTool } from "./action-tool.ts";
import { TIER_WORDS } from "./app-tiers.ts";
import { askComputer, type ComputerToolDeps } from "./computer.ts";
import { createOpenAppTool } from "./open-app-tool.ts";
import { orError } from "./or-error.ts";
import { screenshotOutput } from "./screenshot-output.ts";
import { takeControl } from "./take-control.ts";

/** The tools that see and use apps on the person's own computer. */
export const createComputerTools = (deps: ComputerToolDeps): AgentTool[] => [
  createComputerAccessTool(deps),
  createComputerAppsTool(deps),
  createOpenAppTool(deps),
  createScreenshotTool(deps),
  createFullControlTool(deps),
  createComputerActionTool(deps),
];

/**
 * Asks the computer afresh on each call, so a grant made a moment ago shows up.
 */
const createComputerAppsTool = (deps: ComputerToolDeps): AgentTool =>
  defineTool({
    name: "ComputerApps",
    description:
      "Lists the apps on the person's computer, the running ones first, and says which of them you may use and how. `query` narrows the list by name.",
    input: z.object({ query: z.string().optional() }),
    readOnly: true,
    run: ({ query }, { sessionId }) =>
      orError(async () => {
        // An empty query is left out, so it lists everything, just like no query.
        const { apps } = await askComputer(deps, sessionId, "apps.list", query ? { query } : {});
        if (apps.length === 0) {
          return textOutput(query ? `No app matches "${query}".` : "No apps found.");
        }
        // Lines keep the order in which the computer sent the apps; nothing is sorted here. An app
        // without a grant gets no words on use, as in "Vault", next to "Mail (running) — you may
        // use it: full".
        const lines = apps.map(({ app, running, granted }) => {
          const may = granted ? ` — you may use it: ${TIER_WORDS[granted]}` : "";
          return `${app.name}${running ? " (running)" : ""}${may}`;
        });
        return textOutput(lines.join("\n"));
      }),
  });

const createScreenshotTool = (deps: ComputerToolDeps): AgentTool =>
  defineTool({
    name: "Screenshot",
    description:
      "Shows the screen in Full control, or else one app's window as it is, even where others cover it. Coordinates of ComputerAction are pixels of this image.",
    input: z.object({
      app: z
        .string()
        .optional()
        .describe(
          "In the background: the app whose window to see and to work in from now on, one at a time.",
        ),
      display: z
        .string()
        .optional()
        .describe("In Full control: another display, by its name. The main one by default."),
    }),
    readOnly: true,
    run: (wanted, { sessionId }) =>
      orError(async () => {
        // The size is read for each shot and spread in last. `app` and `display` go along as the
        // model gave them, and the computer decides which one applies.
        const size = await deps.size(sessionId);
        const shot = await askComputer(deps, sessionId, "screenshot", { ...wanted, size });
        return screenshotOutput(deps, shot);
      }),
  });

const createFullControlTool = (deps: ComputerToolDeps): AgentTool =>
  defineTool({
    name: "FullControl",
    description:
      "Takes over the person's mouse and keyboard, which they agree to first, or hands them back: do that before you finish or wait for long.",
    input: z.object({
      action: z.enum(["request", "release"]),
      reason: z.string().optional().describe("Why, in a sentence the person reads."),
    }),
    readOnly: false,
    run: ({ action, reason = "" }, context) =>
      orError(async () => {
        // Release goes straight through `call` because its answer doesn't matter and has no schema
        // in ANSWERS. If the call fails, the sentence below is not sent, so the model isn't told
        // that control was returned.
        if (action === "release") {
          await deps.call(context.sessionId, "control.release", {});
          return textOutput("The person has their mouse and keyboard back.");
        }
        // takeControl answers null once control is held, or else the text that says why not, which
        // goes back marked as an error.
        const refusal = await takeControl(deps, context, reason.trim());
        return refusal === null
          ? textOutput("You have the mouse and keyboard. The person can stop you by holding Esc.")
          : textOutput(refusal, true);
      }),
  });
