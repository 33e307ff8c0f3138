/*
 * Lays out the news of one version, be it the dialog's newest or an earlier one. Pictured
 * highlights come first, plain ones follow in a divided list, and the smaller news ends the
 * section; a group without entries is left out. For the latest version the header is dropped,
 * because the dialog shows its version and intro itself.
 */
import { Badge } from "../../kit/badge.tsx";
import { classNames } from "../../kit/class-names.ts";
import { HighlightText } from "./highlight-text.tsx";
import { ReleaseHighlight } from "./release-highlight.tsx";
import type { ReleaseNote } from "./release-notes.ts";

export interface ReleaseNotesSectionProps {
  notes: ReleaseNote;
  /** The dialog's title already names this version. */
  latest: boolean;
}

/**
 * Titles and sentences serve as React keys, so they must be unique within their list.
 */
export function ReleaseNotesSection({ notes, latest }: ReleaseNotesSectionProps) {
  const { version, intro, highlights, also } = notes;
  // The two filters keep the given order and take each item exactly once: pictured, plain,
  // pictured becomes two pictured items and then one plain.
  const pictured = highlights.filter(({ media }) => media);
  const plain = highlights.filter(({ media }) => !media);
  // Serves as both the visible heading and the section's label.
  const alsoTitle = latest ? "Also in this version" : `Also in ${version}`;

  return (
    <section
      aria-label={`Velmora ${version}`}
      className={classNames("flex flex-col gap-4", !latest && "border-t pt-5")}
    >
      {!latest && (
        <header className="flex items-baseline gap-2">
          <Badge>{version}</Badge>
          <p className="text-secondary">{intro}</p>
        </header>
      )}
      {pictured.length > 0 && (
        <ul className="flex flex-col gap-6">
          {pictured.map((item) => (
            <li key={item.title}>
              <ReleaseHighlight item={item} />
            </li>
          ))}
        </ul>
      )}
      {plain.length > 0 && (
        <ul className={classNames("divide-y divide-subtle", pictured.length > 0 && "border-t")}>
          {plain.map((item) => (
            <li key={item.title} className="py-3">
              <HighlightText item={item} />
            </li>
          ))}
        </ul>
      )}
      {also.length > 0 && (
        <section aria-label={alsoTitle}>
          <h4 className="font-name">{alsoTitle}</h4>
          <ul className="mt-1.5 list-disc pl-5 text-secondary marker:text-muted">
            {also.map((sentence) => (
              <li key={sentence}>{sentence}</li>
            ))}
          </ul>
        </section>
      )}
    </section>
  );
}
