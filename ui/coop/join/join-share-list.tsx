/*
 * Fixed list of what a person gives to a session by joining it, drawn from one constant array
 * without props or state.
 */
import { Blocks, MessageSquare, UserRound } from "lucide-react";
import { Icon } from "../../kit/icon.tsx";

/**
 * Each text is also the React key of its row, so no two entries may share the same text.
 */
const shared = [
  { icon: UserRound, text: "Your name and picture" },
  { icon: MessageSquare, text: "The messages you send" },
  { icon: Blocks, text: "Your models and connectors, only if you choose them" },
];

export function JoinShareList() {
  return (
    <section>
      <h2 className="font-name">What you share</h2>
      <ul className="mt-2 flex flex-col gap-1.5 text-secondary">
        {shared.map(({ icon, text }) => (
          <li key={text} className="flex gap-2.5">
            <Icon icon={icon} className="mt-0.5 text-muted" />
            {text}
          </li>
        ))}
      </ul>
    </section>
  );
}
