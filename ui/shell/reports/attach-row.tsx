/*
 * Lays out one attachment row: icon, title and description, then a preview button and a switch
 * where they apply, and the caller's content below. It holds no state: `checked` and `previewOpen`
 * come in as props, and clicks go back through the callbacks.
 */
import type { ReactNode } from "react";
import { Button } from "../../kit/button.tsx";
import { Icon, type IconSource } from "../../kit/icon.tsx";
import { Switch } from "../../kit/switch.tsx";

interface Props {
  readonly icon: IconSource;
  readonly title: string;
  readonly description: string;
  readonly checked: boolean;
  /** Absent for what always goes with the report. */
  readonly onCheckedChange?: ((checked: boolean) => void) | undefined;
  /**
   * Sets the button's wording and `aria-expanded`; the preview itself is for the caller to pass as
   * children.
   */
  readonly previewOpen: boolean;
  /**
   * Without it, or while `checked` is false, the row has no Show button.
   */
  readonly onPreview?: (() => void) | undefined;
  /**
   * Rendered whatever `checked` says, so the caller leaves out what shouldn't be seen.
   */
  readonly children?: ReactNode;
}

/** One thing that goes with a report, with a look at what exactly is sent. */
export function AttachRow(props: Props) {
  const { icon, title, description, checked, onCheckedChange, previewOpen, onPreview } = props;
  return (
    <div className="flex flex-col gap-2.5 px-3.5 py-2.5">
      <div className="flex items-start gap-2.5">
        <Icon icon={icon} className="mt-0.5 text-secondary" />
        <div className="min-w-0 flex-1">
          <p className="font-name">{title}</p>
          <p className="text-sm text-muted">{description}</p>
        </div>
        {checked && onPreview && (
          <Button variant="ghost" size="sm" aria-expanded={previewOpen} onClick={onPreview}>
            {previewOpen ? "Hide" : "Show"}
          </Button>
        )}
        {onCheckedChange && (
          <Switch
            aria-label={title}
            checked={checked}
            onCheckedChange={onCheckedChange}
            className="mt-1"
          />
        )}
      </div>
      {props.children}
    </div>
  );
}
