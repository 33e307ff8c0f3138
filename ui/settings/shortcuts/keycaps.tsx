import { shortcutKeycaps } from "../../client/shortcuts.ts";
import { Kbd } from "../../kit/kbd.tsx";

/** Keys that are pressed together, side by side. */
export function Keycaps({ keys }: { keys: readonly string[] }) {
  return (
    <span className="inline-flex items-center gap-1">
      {keys.map((key) => (
        <Kbd key={key}>{key}</Kbd>
      ))}
    </span>
  );
}

/** A shortcut's keys, or that it is turned off. */
export function BindingKeycaps({ binding }: { binding: string | null }) {
  const keys = shortcutKeycaps(binding);
  return keys ? <Keycaps keys={keys} /> : <span className="text-muted">Off</span>;
}
