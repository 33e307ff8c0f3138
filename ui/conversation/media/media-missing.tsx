import { Icon, type IconSource } from "../../kit/icon.tsx";

/** Stands in the place of a file that was deleted. */
export function MediaMissing({ icon, text }: { icon: IconSource; text: string }) {
  return (
    <span className="absolute inset-0 grid place-items-center text-muted">
      <Icon icon={icon} size="md" />
      <span className="sr-only">{text}</span>
    </span>
  );
}
