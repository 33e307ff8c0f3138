/*
 * Styled parts over the kit's tabs. `Tabs` holds the chosen value, and the list, tabs and panels
 * find it through the kit's context, so they must be rendered inside it.
 */
import { Tabs as Kit } from "@base-ui/react/tabs";
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";

/**
 * The kit also takes a function as `className`; here it is narrowed to a string that can be joined
 * with the fixed classes.
 */
type Styled<Part extends React.ElementType> = Omit<ComponentProps<Part>, "className"> & {
  className?: string;
};

export const Tabs = Kit.Root;

/**
 * The indicator is placed against the list, which is `relative` for that reason. It slides by the
 * variables `--active-tab-width` and `--active-tab-left` that the kit sets, so callers pass only
 * tabs.
 */
export function TabList({ className, children, ...rest }: Styled<typeof Kit.List>) {
  return (
    <Kit.List
      {...rest}
      className={classNames("relative flex gap-4 border-b border-subtle", className)}
    >
      {children}
      <Kit.Indicator className="absolute bottom-0 left-0 h-0.5 w-(--active-tab-width) translate-x-(--active-tab-left) rounded-full bg-fill-primary transition-[width,translate] duration-160" />
    </Kit.List>
  );
}

export function Tab({ className, ...rest }: Styled<typeof Kit.Tab>) {
  return (
    <Kit.Tab
      {...rest}
      className={classNames(
        "inline-flex h-8 shrink-0 cursor-default items-center gap-1.5 rounded-sm font-medium whitespace-nowrap text-secondary transition-colors select-none",
        "hover:text-primary data-active:text-primary data-disabled:pointer-events-none data-disabled:opacity-40",
        className,
      )}
    />
  );
}

export function TabPanel({ className, ...rest }: Styled<typeof Kit.Panel>) {
  return <Kit.Panel {...rest} className={classNames("rounded-sm", className)} />;
}
