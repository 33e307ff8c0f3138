import type { ReactNode } from "react";
import { useAppearance } from "../../client/use-appearance.ts";
import { AppMark } from "../../kit/app-mark.tsx";

export interface AuthCardProps {
  title: ReactNode;
  subtitle?: ReactNode;
  /** Other ways to go on, under the card. */
  footer?: ReactNode;
  children: ReactNode;
}

/** The frame of every start screen: one question, its answers, nothing else. */
export function AuthCard({ title, subtitle, footer, children }: AuthCardProps) {
  // Nobody is signed in, so there is nobody whose preferences could be asked.
  useAppearance();
  return (
    <div className="flex h-dvh flex-col overflow-y-auto">
      <header className="app-drag flex h-16 shrink-0 items-center gap-2.5 px-5">
        <AppMark className="size-8" />
        <span className="text-lg font-name">Velmora</span>
      </header>
      <main className="flex flex-1 flex-col items-center justify-center px-4 pt-4 pb-[12vh]">
        <h1 className="text-center font-chat text-title text-balance">{title}</h1>
        {subtitle && (
          <p className="mt-1.5 max-w-112 text-center text-md text-balance text-secondary">
            {subtitle}
          </p>
        )}
        <div className="mt-6 w-full max-w-112 rounded-xl border border-border bg-surface-raised shadow-composer">
          {children}
        </div>
        {footer && (
          <div className="mt-5 flex flex-col items-center gap-1.5 text-center text-secondary wrap-anywhere">
            {footer}
          </div>
        )}
      </main>
    </div>
  );
}
