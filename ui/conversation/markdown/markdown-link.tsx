import { type ComponentProps, type MouseEvent, useContext } from "react";
import { openExternal } from "../../client/open-external.ts";
import { looksLikePath } from "./looks-like-path.ts";
import { OpenPathContext } from "./open-path-context.ts";

const linkClass = "text-interactive-text underline decoration-1 underline-offset-2";

/**
 * A link of an answer, which never leads the window away from the app: web and mail addresses open
 * outside, a path in the Files pane, and anything else is text.
 */
export function MarkdownLink({ href = "", title, children }: ComponentProps<"a">) {
  const openPath = useContext(OpenPathContext);
  const path = filePath(href);
  if (/^(?:https?|mailto):/i.test(href)) {
    const open = (event: MouseEvent) => {
      event.preventDefault();
      openExternal(href);
    };
    return (
      <a
        href={href}
        title={title ?? href}
        target="_blank"
        rel="noopener noreferrer"
        className={linkClass}
        onClick={open}
      >
        {children}
      </a>
    );
  }
  if (!openPath || !path) return <span>{children}</span>;
  return (
    <button
      type="button"
      title="Open in Files"
      className={`${linkClass} cursor-pointer text-start`}
      onClick={() => openPath(path)}
    >
      {children}
    </button>
  );
}

/** The path that a link leads to, without a line number or heading behind it. */
function filePath(href: string): string | null {
  const [address = ""] = href.split(/[#?]/, 1);
  try {
    const path = decodeURIComponent(address);
    return looksLikePath(path.replaceAll(" ", "_")) ? path : null;
  } catch {
    return null;
  }
}
