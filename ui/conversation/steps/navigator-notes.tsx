import { Compass } from "lucide-react";
import { Icon } from "../../kit/icon.tsx";
import { navigatorNotes } from "../coop/navigator-notes.ts";

/** What the navigator said of an edit, if anything. */
export function NavigatorNotes({ text }: { text: string }) {
  return navigatorNotes(text).notes.map((note, index) => (
    <aside
      // biome-ignore lint/suspicious/noArrayIndexKey: a result's notes never change
      key={index}
      aria-label={`Navigator · ${note.name}`}
      className="mt-2 rounded-lg border-l-2 border-warning bg-warning-subtle px-3 py-2"
    >
      <p className="flex items-center gap-1.5 font-name text-warning-text">
        <Icon icon={Compass} />
        Navigator · {note.name}
      </p>
      <p className="mt-1 wrap-anywhere whitespace-pre-wrap">{note.text}</p>
    </aside>
  ));
}
