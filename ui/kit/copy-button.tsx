import { Check, Copy } from "lucide-react";
import { copyText } from "../client/copy-text.ts";
import { useBriefly } from "../client/use-briefly.ts";
import { IconButton, type IconButtonProps } from "./icon-button.tsx";

export interface CopyButtonProps extends Omit<IconButtonProps, "icon" | "onClick" | "label"> {
  text: string;
  /** Its accessible name, such as "Copy code". */
  label: string;
}

/** Copies its text, and shows for a moment that it did. */
export function CopyButton({ text, label, ...rest }: CopyButtonProps) {
  const [copied, setCopied] = useBriefly(1500);
  return (
    <IconButton
      {...rest}
      icon={copied ? Check : Copy}
      label={label}
      onClick={async () => setCopied(await copyText(text))}
    />
  );
}
