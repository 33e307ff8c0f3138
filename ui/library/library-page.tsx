import type { ReactNode } from "react";

export interface LibraryPageProps {
  title: string;
  description?: string;
  /** What stands at the end of the title's line. */
  actions?: ReactNode;
  children: ReactNode;
}

/** The frame of the pages that show what a person has: an empty band to move the window by, and a title. */
export function LibraryPage({ title, description, actions, children }: LibraryPageProps) {
  return (
    <>
      <div className="app-drag h-(--vm-layout-header-height) shrink-0" />
      <div className="min-h-0 flex-1 overflow-y-auto px-6 narrow:px-4">
        <div className="@container mx-auto flex min-h-full w-full max-w-[960px] flex-col pt-4 pb-12">
          <header className="mb-5 flex min-h-8 flex-wrap items-center gap-x-4 gap-y-2">
            <h1 className="font-chat text-title">{title}</h1>
            {actions && <div className="ml-auto flex min-w-0 items-center gap-1.5">{actions}</div>}
            {description && <p className="w-full text-muted">{description}</p>}
          </header>
          {children}
        </div>
      </div>
    </>
  );
}
