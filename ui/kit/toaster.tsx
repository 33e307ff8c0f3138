/*
 * Sets up the one place where `sonner` draws its notices, in the app's own look. The library's
 * styles are switched off with `unstyled`, so the class table carries the layout and colours of
 * each part, and the icon table supplies the drawings by kind of notice. Both are built once,
 * outside the component.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from "lucide-react";
import { Toaster as Kit } from "sonner";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";
import { Spinner } from "./spinner.tsx";

/**
 * The keys are `sonner`'s names for the parts of a toast; a misspelt one would leave that part
 * bare. `order-last` puts the close button at the row's end wherever it stands in the markup.
 */
export const toastPartClasses = {
  toast: classNames(
    "group/toast flex w-(--width) items-center gap-2 rounded-lg border border-border bg-surface-popover px-4 py-3",
    "font-ui text-base text-primary shadow-popover duration-(--default-transition-duration) ease-out",
  ),
  content: "flex min-w-0 flex-1 flex-col gap-0.5 wrap-anywhere",
  title: "font-name",
  description: "text-sm text-muted",
  icon: "relative grid size-4 shrink-0 place-items-center",
  actionButton:
    "inline-flex h-7 shrink-0 cursor-default items-center rounded-md bg-fill-primary px-2.5 text-sm font-medium text-on-primary hover:bg-fill-primary-hover",
  cancelButton:
    "inline-flex h-7 shrink-0 cursor-default items-center rounded-md px-2.5 text-sm font-medium text-secondary hover:bg-fill-ghost-hover",
  closeButton:
    "order-last -mr-1.5 grid size-7 shrink-0 place-items-center rounded-md text-secondary hover:bg-fill-ghost-hover",
};

/**
 * Keyed by the kind of toast, with `close` for the button's drawing. Only the spinner has no
 * colour class, so it takes the toast's text colour.
 */
const icons = {
  success: <Icon icon={CircleCheck} className="text-success-text" />,
  info: <Icon icon={Info} className="text-interactive-text" />,
  warning: <Icon icon={TriangleAlert} className="text-warning-text" />,
  error: <Icon icon={CircleAlert} className="text-danger-text" />,
  loading: <Spinner />,
  close: <Icon icon={X} />,
};

/** Stands once at the root. Notices are raised with `toast` of `sonner`, from anywhere. */
export function Toaster() {
  // On small screens `mobileOffset` takes the place of `offset`, which leaves 12px at both sides.
  return (
    <Kit
      position="top-right"
      offset={{ top: 56, right: 16 }}
      mobileOffset={{ top: 52, left: 12, right: 12 }}
      gap={8}
      closeButton
      icons={icons}
      toastOptions={{ unstyled: true, classNames: toastPartClasses }}
    />
  );
}
