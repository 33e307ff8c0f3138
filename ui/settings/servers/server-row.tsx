import type { ReactNode } from "react";
import { Badge } from "../../kit/badge.tsx";
import { classNames } from "../../kit/class-names.ts";
import { SETTING_LIST_ROW_CLASS } from "../../kit/icon-tile.tsx";
import { Switch } from "../../kit/switch.tsx";

interface ServerRowProps {
  /** The icon, with a dot for how it does. */
  tile: ReactNode;
  name: string;
  badge?: string;
  /** It can't be used now. */
  dimmed: boolean;
  /** What is known goes into one line. */
  details: readonly (string | false | undefined | null)[];
  error?: string;
  warnings?: readonly string[];
  switchLabel: string;
  isOn: boolean;
  onSwitch: (on: boolean) => void;
  /** What else can be done with it. */
  children: ReactNode;
}

/** A server in a list of those that models run on. */
export function ServerRow(props: ServerRowProps) {
  const { tile, name, badge, dimmed, details, error, warnings = [], children } = props;
  return (
    <div className={SETTING_LIST_ROW_CLASS}>
      {tile}
      <div className={classNames("min-w-0 flex-1", dimmed && "opacity-60")}>
        <div className="flex min-w-0 items-center gap-2">
          <span className="truncate font-name">{name}</span>
          {badge && <Badge>{badge}</Badge>}
        </div>
        <p className="text-sm wrap-anywhere text-muted">{details.filter(Boolean).join(" · ")}</p>
        {error && <p className="text-sm text-danger-text">{error}</p>}
        {warnings.map((warning) => (
          <p key={warning} className="text-sm text-warning-text">
            {warning}
          </p>
        ))}
      </div>
      <Switch
        aria-label={props.switchLabel}
        checked={props.isOn}
        onCheckedChange={props.onSwitch}
      />
      {children}
    </div>
  );
}
