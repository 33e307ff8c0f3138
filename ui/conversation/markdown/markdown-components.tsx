import type { ComponentProps } from "react";
import type { StreamdownProps } from "streamdown";
import { InlineCode, MarkdownCode } from "./markdown-code.tsx";
import { MarkdownImage } from "./markdown-image.tsx";
import { MarkdownLink } from "./markdown-link.tsx";

const plainElements =
  "h1 h2 h3 h4 h5 h6 ul ol li strong blockquote hr thead tbody tr th td sup sub".split(" ");

/** How the elements of answers are drawn; the stylesheet of prose gives the plain ones their looks. */
export const MARKDOWN_COMPONENTS = {
  ...Object.fromEntries(plainElements.map((name) => [name, name])),
  code: MarkdownCode,
  inlineCode: InlineCode,
  a: MarkdownLink,
  img: MarkdownImage,
  table: MarkdownTable,
  // The renderer's type also has a component for any name at all, which no typed component satisfies.
} as unknown as NonNullable<StreamdownProps["components"]>;

function MarkdownTable({ children }: ComponentProps<"table">) {
  return (
    <div data-prose-block="" className="overflow-x-auto">
      <table>{children}</table>
    </div>
  );
}
