import type { ReactNode } from "react";
import { openExternal } from "../../client/open-external.ts";
import { CopyButton } from "../../kit/copy-button.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { TextButton } from "../../kit/text-button.tsx";

interface DeviceCodeProps {
  code: string;
  /** Where it is entered. */
  page: string;
  children?: ReactNode;
}

/** A code that the person enters on the page of a service, maybe on another device. */
export function DeviceCode({ code, page, children }: DeviceCodeProps) {
  return (
    <div className="flex flex-col items-start gap-2 rounded-lg bg-fill-ghost-hover px-4 py-3.5">
      <p>
        Enter this code at{" "}
        <TextButton onClick={() => openExternal(page)}>{page.replace("https://", "")}</TextButton>:
      </p>
      <div className="flex items-center gap-2">
        <output
          aria-label="Your code"
          className="font-mono text-[1.375rem] leading-8 font-medium tracking-[0.18em] select-text"
        >
          {code}
        </output>
        <CopyButton text={code} label="Copy code" />
      </div>
      {children}
    </div>
  );
}

/** What is being waited for. */
export function Waiting({ children }: { children: ReactNode }) {
  return (
    <p className="flex items-center gap-2 text-secondary">
      <Spinner /> {children}
    </p>
  );
}
