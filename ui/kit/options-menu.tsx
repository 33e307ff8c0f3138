import { Ellipsis } from "lucide-react";
import type { ReactNode } from "react";
import { IconButton } from "./icon-button.tsx";
import { MenuContent, MenuRoot, MenuTrigger } from "./menu.tsx";

interface OptionsMenuProps {
  /** Whose options these are, for those who can't see the row. */
  label: string;
  className?: string;
  children: ReactNode;
}

/** What else can be done with a row, behind its three dots. */
export function OptionsMenu({ label, className, children }: OptionsMenuProps) {
  return (
    <MenuRoot>
      <MenuTrigger render={<IconButton icon={Ellipsis} label={label} tooltip="none" />} />
      <MenuContent align="end" className={className}>
        {children}
      </MenuContent>
    </MenuRoot>
  );
}
