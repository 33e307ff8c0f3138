import type { ReactNode } from "react";
import { classNames } from "../kit/class-names.ts";
import { flashClass } from "./flash-class.ts";
import { OriginBadge } from "./origin-badge.tsx";
import type { SettingBinding } from "./setting-binding.ts";
import { settingMeta } from "./setting-meta.ts";

/** Names a row's control after the row. */
export interface RowLabel {
  "aria-labelledby": string;
}

export interface SettingRowProps {
  /** Of its row in the settings index, which has the label and the line of help. */
  id: string;
  setting?: SettingBinding;
  /** Shown in place of the binding's own. */
  error?: ReactNode;
  detail?: ReactNode;
  /** Puts the control below the text, for those that need the whole width. */
  stacked?: boolean;
  children?: ReactNode | ((label: RowLabel) => ReactNode);
}

/** One setting: its name, what it does, and the control that changes it. */
export function SettingRow({
  id,
  setting,
  error = setting?.error,
  detail,
  stacked = false,
  children,
}: SettingRowProps) {
  const { label, description } = settingMeta(id);
  const labelId = `setting-${id}`;
  return (
    <div
      data-setting-row={id}
      className={classNames(
        "framed-row flex gap-x-4 gap-y-2.5 px-3.5 py-2.75 narrow:flex-col",
        stacked ? "flex-col" : "items-center narrow:items-stretch",
        flashClass,
      )}
    >
      <div className="min-w-0 flex-1">
        <div className="flex flex-wrap items-center gap-x-2">
          <span id={labelId} className="font-name">
            {label}
          </span>
          {setting?.origin && <OriginBadge origin={setting.origin} onReset={setting.reset} />}
        </div>
        {description && <p className="text-sm text-pretty text-muted">{description}</p>}
        {detail}
        {error && (
          <p role="alert" className="mt-1 text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <div className={classNames("min-w-0", !stacked && "max-w-1/2 shrink-0 narrow:max-w-full")}>
        {typeof children === "function" ? children({ "aria-labelledby": labelId }) : children}
      </div>
    </div>
  );
}
