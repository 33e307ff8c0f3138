/*
 * Draws one titled block of the project knowledge panel: an icon, a heading and a text button
 * above whatever children the caller passes in.
 */
import type { ReactNode } from "react";
import { Icon, type IconSource } from "../../kit/icon.tsx";
import { TextButton } from "../../kit/text-button.tsx";

export interface KnowledgeSectionProps {
  icon: IconSource;
  label: string;
  action: string;
  onAction: () => void;
  children?: ReactNode;
}

/**
 * The button shows just `action`, while its accessible name adds the lowercased label: "Add" with
 * "Files" is announced as "Add files", which tells two "Add" buttons apart.
 */
export function KnowledgeSection(props: KnowledgeSectionProps) {
  const { icon, label, action, onAction, children } = props;
  return (
    <section aria-label={label} className="flex flex-col gap-2.5 p-4 not-first:border-t">
      <header className="flex items-center gap-2">
        <Icon icon={icon} className="text-muted" />
        <h2 className="flex-1 font-name">{label}</h2>
        <TextButton aria-label={`${action} ${label.toLowerCase()}`} onClick={onAction}>
          {action}
        </TextButton>
      </header>
      {children}
    </section>
  );
}
