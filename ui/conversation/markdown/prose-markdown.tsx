import { useMemo } from "react";
import remarkMath from "remark-math";
import { defaultRemarkPlugins, Streamdown } from "streamdown";
import "./prose.css";
import { escapeLoneDollars } from "./escape-lone-dollars.ts";
import { resolveImageRefs } from "./image-refs.ts";
import { useImageRefs } from "./image-refs-provider.tsx";
import { MARKDOWN_COMPONENTS } from "./markdown-components.tsx";
import { splitBlockMath } from "./split-block-math.ts";
import { unescapeTagsPlugin } from "./unescape-tags-plugin.ts";

const STREAM_ANIMATION = { animation: "fadeIn", duration: 600, stagger: 30 } as const;

// The renderer's own plugins first: a list that is given replaces them all, tables and the like included.
const verbatimPlugins = [...Object.values(defaultRemarkPlugins), remarkMath];
const answerPlugins = [...verbatimPlugins, unescapeTagsPlugin];
const noLinkPrompt = { enabled: false };

interface Props {
  readonly text: string;
  /** More of it is still arriving. */
  readonly streaming: boolean;
  /** A file's own text, in which nothing stands for something of the conversation. */
  readonly verbatim?: boolean;
}

/** Text that a model wrote, as it reads best. */
export function ProseMarkdown({ text, streaming, verbatim = false }: Props) {
  const images = useImageRefs();
  const markdown = useMemo(() => {
    const resolved = verbatim ? text : resolveImageRefs(text, images);
    return splitBlockMath(escapeLoneDollars(resolved));
  }, [text, images, verbatim]);
  return (
    <Streamdown
      className="vm-prose"
      components={MARKDOWN_COMPONENTS}
      remarkPlugins={verbatim ? verbatimPlugins : answerPlugins}
      parseIncompleteMarkdown={streaming}
      isAnimating={streaming}
      animated={streaming && STREAM_ANIMATION}
      linkSafety={noLinkPrompt}
      controls={false}
    >
      {markdown}
    </Streamdown>
  );
}
