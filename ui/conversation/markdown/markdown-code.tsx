import { type ComponentProps, type ReactNode, useContext } from "react";
import { useIsCodeFenceIncomplete } from "streamdown";
import { CodeBlock } from "../../kit/code/code-block.tsx";
import { inlineCodeClass } from "./inline-code-class.ts";
import { looksLikePath } from "./looks-like-path.ts";
import { MathBlock } from "./math-block.tsx";
import { MermaidBlock } from "./mermaid-block.tsx";
import { OpenPathContext } from "./open-path-context.ts";

const languageOf = (className = ""): string => /(?:^|\s)language-(\S+)/.exec(className)?.[1] ?? "";

/** Code arrives as one text, or as pieces of it while new words fade in. */
function plainText(children: ReactNode): string {
  if (typeof children === "string") return children;
  return Array.isArray(children) ? children.map(plainText).join("") : "";
}

/** A fenced block of an answer: a formula, a diagram or code. */
export function MarkdownCode({ className, children }: ComponentProps<"code">) {
  const streaming = useIsCodeFenceIncomplete();
  const language = languageOf(className);
  const code = plainText(children).replace(/\n$/, "");
  if (language === "math") return <MathBlock tex={code} display />;
  if (language === "mermaid") return <MermaidBlock source={code} streaming={streaming} />;
  return <CodeBlock code={code} language={language} streaming={streaming} />;
}

/** Code within a line; a path opens in the Files pane where the page has one. */
export function InlineCode({ className, children }: ComponentProps<"code">) {
  const openPath = useContext(OpenPathContext);
  const text = plainText(children);
  if (languageOf(className) === "math") return <MathBlock tex={text} display={false} />;
  if (!openPath || !looksLikePath(text)) return <code className={inlineCodeClass}>{children}</code>;
  return (
    <button
      type="button"
      title="Open in Files"
      className={`${inlineCodeClass} cursor-pointer text-interactive-text hover:underline`}
      onClick={() => openPath(text)}
    >
      {children}
    </button>
  );
}
