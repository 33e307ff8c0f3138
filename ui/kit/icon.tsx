import { type ComponentType, isValidElement, type ReactElement } from "react";
import { classNames } from "./class-names.ts";

/** An icon of `lucide-react`, or anything that draws itself with the same properties. */
export type IconComponent = ComponentType<{
  className?: string;
  size?: number | string;
  strokeWidth?: number | string;
  role?: "img";
  "aria-label"?: string;
  "aria-hidden"?: boolean;
}>;

/** What controls take as their icon: a component to draw, or something drawn already. */
export type IconSource = IconComponent | ReactElement;

export interface IconProps {
  icon: IconSource;
  /** 16 or 20 px. */
  size?: "sm" | "md";
  /** The accessible name; an icon without one is decoration. */
  label?: string;
  className?: string;
}

const pixels = { sm: 16, md: 20 };

export function Icon({ icon, size = "sm", label, className }: IconProps) {
  if (isValidElement(icon)) return icon;
  const Drawing = icon as IconComponent;
  return (
    <Drawing
      size={pixels[size]}
      strokeWidth={size === "sm" ? 1.75 : 1.6}
      className={classNames("block shrink-0", className)}
      {...(label ? { role: "img" as const, "aria-label": label } : { "aria-hidden": true })}
    />
  );
}
