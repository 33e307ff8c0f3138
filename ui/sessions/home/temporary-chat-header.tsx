import { Ghost, X } from "lucide-react";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";

/** Reminds for as long as a temporary chat is open that nothing of it stays. */
export function TemporaryChatHeader({ onLeave }: { onLeave: () => void }) {
  return (
    <section
      aria-label="Temporary chat"
      className="app-drag relative flex h-(--vm-layout-header-height) shrink-0 items-center justify-center gap-2 bg-fill-primary text-on-primary"
    >
      <Icon icon={Ghost} />
      Temporary chat
      <span className="app-no-drag absolute right-2.5 [&_button]:text-on-primary [&_button:hover]:bg-on-primary/15">
        <IconButton icon={X} label="Leave temporary chat" onClick={onLeave} />
      </span>
    </section>
  );
}
