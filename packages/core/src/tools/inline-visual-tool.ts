/*
 * Lets the model put a small HTML page with a title and a description into the conversation. The
 * tool draws nothing and keeps nothing: it checks the input and answers with a short sentence. The
 * limits come from the protocol package and serve three places, the schema, the check and the
 * error text, so the model is told the same numbers that it is held to.
 */
import {
  INLINE_VISUAL_DESCRIPTION_MAX,
  INLINE_VISUAL_HTML_MAX,
  INLINE_VISUAL_TITLE_MAX,
  InlineVisual,
} from "@velmora/protocol/inline-visual";
import { z } from "zod";
import { type AgentTool, type ToolDescribeContext, textOutput } from "./agent-tool.ts";
import { defineTool } from "./define-tool.ts";
import { descriptionLines } from "./description-lines.ts";

/** Shows a small page in the conversation, which draws it from the call's input. */
export const createInlineVisualTool = (): AgentTool =>
  defineTool({
    name: "inline_visual",
    description: describeInlineVisual,
    input: z.object({
      title: z.string().min(1).max(INLINE_VISUAL_TITLE_MAX),
      html: z
        .string()
        .min(1)
        .max(INLINE_VISUAL_HTML_MAX)
        .describe("Self-contained HTML fragment, with CSS and any script last."),
      description: z
        .string()
        .min(1)
        .max(INLINE_VISUAL_DESCRIPTION_MAX)
        .describe("Plain-language explanation, also available without the visual."),
    }),
    readOnly: true,
    // A second check after the input schema, because that one counts characters only: a title of
    // three spaces passes `min(1)` but is refused by `InlineVisual`. The failure is returned as an
    // error text that names all the limits, so the model can correct the call.
    run: async (input) =>
      InlineVisual.safeParse(input).success
        ? textOutput("Inline visual shown.")
        : textOutput(
            `Invalid inline visual: provide a title (1–${INLINE_VISUAL_TITLE_MAX} characters), HTML (1–${INLINE_VISUAL_HTML_MAX} characters), and description (1–${INLINE_VISUAL_DESCRIPTION_MAX} characters).`,
            true,
          ),
  });

/**
 * Hints about `artifact` and `GenerateImage` are given only where those tools are present, so the
 * model isn't sent to a tool it doesn't have. The closing advice on focus and readability is for
 * the full tier alone.
 */
const describeInlineVisual = ({ tier, has }: ToolDescribeContext): string =>
  descriptionLines(
    "Shows a self-contained inline explainer or mini app in the conversation. Use it when seeing or interacting helps understanding, not for every answer.",
    has("artifact") &&
      "- artifact is for a standalone deliverable to keep or edit; inline_visual is for understanding and quick prototypes.",
    "- Write an HTML fragment with CSS and any script last, not an iframe or a full page: vanilla JS, CSS, SVG or Canvas, without external network, assets, libraries or storage.",
    has("GenerateImage") &&
      '- To show an image made with GenerateImage, write its id in full as the source, like <img src="velmora-image:img_ab12cd34">: the app puts the picture in. Only images of this conversation work.',
    "- Blend into the conversation: no app chrome and no repeated page heading unless useful. Use the theme variables --text-primary, --text-secondary, --text-muted, --surface-1, --surface-2, --border, --border-strong and --text-accent.",
    "- Make controls accessible and keyboard-operable, and give a plain-language description. Animate with requestAnimationFrame and elapsed time, and respect prefers-reduced-motion.",
    tier === "full" &&
      "- Keep the visual focused and readable at conversation width. Controls do something useful, with clear labels and visible focus, and nothing relies on colour alone. The description explains what the visual shows to somebody who can't see it.",
  );
