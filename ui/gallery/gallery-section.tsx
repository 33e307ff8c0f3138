/*
 * Frame for the gallery: a titled card for one group of parts, and a wrapping row to set parts
 * side by side.
 */
import type { ReactNode } from "react";

/**
 * The title is shown as the heading and also names the region for screen readers.
 */
export function GallerySection({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section
      aria-label={title}
      className="flex min-w-0 flex-col gap-4 rounded-lg border border-border bg-surface p-4"
    >
      <h2 className="font-name">{title}</h2>
      {children}
    </section>
  );
}

/** Things of one kind beside each other. */
export function GalleryRow({ children }: { children: ReactNode }) {
  return <div className="flex flex-wrap items-center gap-2">{children}</div>;
}
