/*
 * Wraps content in an area that accepts dropped files and lays a hint over it while files are
 * dragged across. A counter of entered elements decides whether the hint shows; a drop resets it
 * and hands the files to `onFiles`.
 */
import { Upload } from "lucide-react";
import { type ComponentProps, type DragEvent, useState } from "react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";

export interface FileDropZoneProps extends Omit<ComponentProps<"div">, "onDrop"> {
  onFiles: (files: File[]) => void;
  label?: string;
}

/** Takes files that are dropped anywhere on its content. */
export function FileDropZone({
  onFiles,
  label = "Drop files to attach",
  className,
  children,
  ...rest
}: FileDropZoneProps) {
  // Each element under the pointer is entered and left by itself.
  const [depth, setDepth] = useState(0);
  // Lets drags without files, such as selected text, pass untouched, so they neither show the hint
  // nor lose their default handling.
  const withFiles = (act: (event: DragEvent) => void) => (event: DragEvent) => {
    if (event.dataTransfer.types.includes("Files")) act(event);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the same is offered by a button elsewhere
    <div
      {...rest}
      className={classNames("relative", className)}
      onDragEnter={withFiles(() => setDepth((count) => count + 1))}
      onDragLeave={withFiles(() => setDepth((count) => Math.max(0, count - 1)))}
      onDragOver={withFiles((event) => event.preventDefault())}
      onDrop={withFiles((event) => {
        event.preventDefault();
        // A drop ends the drag without a leave event, so the count would stay above 0 and the hint
        // would remain.
        setDepth(0);
        onFiles([...event.dataTransfer.files]);
      })}
    >
      {children}
      {depth > 0 && (
        <div className="pointer-events-none absolute inset-2 z-20 grid place-items-center rounded-xl border-2 border-interactive border-dashed bg-background/90">
          <span className="flex items-center gap-2 text-lg">
            <Icon icon={Upload} size="md" />
            {label}
          </span>
        </div>
      )}
    </div>
  );
}
