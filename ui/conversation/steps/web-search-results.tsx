/*
 * Shows the text of a web search as a numbered list of links with their source, date and snippet.
 * The text is parsed into rows first; a failed search or one without rows goes to the fallback,
 * which shows a single line of the same text.
 */
import { useMemo } from "react";
import { useOpenSettings } from "../../client/settings-address.ts";
import { classNames } from "../../kit/class-names.ts";
import { TextButton } from "../../kit/text-button.tsx";
import { parseSearchResults } from "./search-results.ts";

interface Props {
  readonly text: string;
  readonly failed: boolean;
  readonly className?: string;
}

/** What a web search found, each result with where and when it comes from. */
export function WebSearchResults({ text, failed, className }: Props) {
  // Parsing depends on the text alone, so drawing again for another reason reuses the rows.
  const { rows, via, cached, note } = useMemo(() => parseSearchResults(text), [text]);
  if (failed || rows.length === 0) return <WebSearchFallback text={text} failed={failed} />;
  return (
    <div className={classNames("flex flex-col gap-2", className)}>
      {note && <p className="text-muted">{note}</p>}
      <ol className="flex list-decimal flex-col gap-2.5 pl-5 marker:text-muted">
        {rows.map(({ title, url, host, published, snippet }) => (
          <li key={url}>
            <a
              href={url}
              target="_blank"
              rel="noopener noreferrer"
              className="font-name wrap-anywhere text-interactive-text hover:underline"
            >
              {title}
            </a>
            <p className="text-sm text-muted">
              {host}
              {published && ` · ${published}`}
            </p>
            {snippet && <p className="line-clamp-2 text-secondary">{snippet}</p>}
          </li>
        ))}
      </ol>
      {via && (
        <p className="text-sm text-muted">
          via {via}
          {cached && " · from this session’s cache"}
        </p>
      )}
    </div>
  );
}

/**
 * The limit of 1 makes the split keep the first line and drop the rest. A search that merely found
 * nothing shows that line in the ordinary colour; the way to the settings comes with a failure.
 */
export function WebSearchFallback({ text, failed }: Omit<Props, "className">) {
  const openSettings = useOpenSettings();
  return (
    <p className={failed ? "text-danger-text" : undefined}>
      {text.split("\n", 1)[0]}{" "}
      {failed && (
        <TextButton onClick={() => openSettings("capabilities")}>Search settings</TextButton>
      )}
    </p>
  );
}
