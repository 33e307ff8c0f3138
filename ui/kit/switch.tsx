/*
 * Dresses the kit's switch in two sizes; state and behaviour stay with the kit, whose
 * `data-checked` and `data-disabled` attributes drive the colours and the knob.
 */
import { Switch as Kit } from "@base-ui/react/switch";
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";

export interface SwitchProps extends Omit<ComponentProps<typeof Kit.Root>, "className"> {
  size?: "md" | "sm";
  className?: string;
}

/**
 * Each track must fit its knob plus 2px of padding on every side: `md` is 20px high for a 16px
 * knob, `sm` 16px for a 12px one.
 */
const tracks = { md: "h-5 w-8", sm: "h-4 w-6.5" };
/**
 * The shift is the room left inside the track, so change both tables together: `md` 32 − 4 − 16 =
 * 12px, `sm` 26 − 4 − 12 = 10px.
 */
const knobs = {
  md: "size-4 data-checked:translate-x-3",
  sm: "size-3 data-checked:translate-x-2.5",
};

export function Switch({ size = "md", className, ...rest }: SwitchProps) {
  return (
    <Kit.Root
      {...rest}
      className={classNames(
        "inline-flex shrink-0 cursor-default rounded-full bg-switch-track p-0.5 transition-colors hover:bg-switch-track-hover",
        "data-checked:bg-interactive data-checked:hover:bg-interactive-hover",
        "data-disabled:pointer-events-none data-disabled:opacity-40",
        tracks[size],
        className,
      )}
    >
      <Kit.Thumb
        className={classNames(
          "rounded-full bg-switch-knob shadow-raised transition-transform duration-180 ease-[cubic-bezier(0.3,1.4,0.5,1)]",
          knobs[size],
        )}
      />
    </Kit.Root>
  );
}
