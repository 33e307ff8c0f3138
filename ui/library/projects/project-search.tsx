/*
 * Lets the projects be searched from a button that gives way to a text field. The text belongs to
 * the parent; only whether the field was opened is kept here.
 */
import { Search } from "lucide-react";
import { useState } from "react";
import { IconButton } from "../../kit/icon-button.tsx";
import { SearchField } from "../../kit/search-field.tsx";

export interface ProjectSearchProps {
  value: string;
  onChange: (search: string) => void;
  disabled: boolean;
}

/** A button that becomes a field, and stays one for as long as something is searched. */
export function ProjectSearch({ value, onChange, disabled }: ProjectSearchProps) {
  const [isOpen, setIsOpen] = useState(false);
  // On blur `isOpen` turns false, yet any text left in `value` keeps the field in place.
  if (!isOpen && !value) {
    return (
      <IconButton
        icon={Search}
        size="md"
        label="Search projects"
        disabled={disabled}
        onClick={() => setIsOpen(true)}
      />
    );
  }
  return (
    <SearchField
      autoFocus
      aria-label="Search projects"
      placeholder="Search projects"
      value={value}
      onChange={({ target }) => onChange(target.value)}
      onBlur={() => setIsOpen(false)}
      onKeyDown={({ key }) => {
        // Escape has to clear both, as either one alone would keep the field showing.
        if (key !== "Escape") return;
        onChange("");
        setIsOpen(false);
      }}
      className="w-60 shrink"
    />
  );
}
