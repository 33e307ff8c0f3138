import { classNames } from "../../../kit/class-names.ts";

interface PluginLineProps {
  plugin: { readonly version: string; readonly description: string };
  className?: string | false;
}

/** A plugin's version and what it is for, as far as it tells. */
export function PluginLine({ plugin: { version, description }, className }: PluginLineProps) {
  const line = [version, description].filter(Boolean).join(" · ");
  if (!line) return null;
  return (
    <p title={description} className={classNames("truncate text-sm text-muted", className)}>
      {line}
    </p>
  );
}
