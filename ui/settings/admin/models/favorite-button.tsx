import { Star } from "lucide-react";
import { IconButton } from "../../../kit/icon-button.tsx";

interface FavoriteButtonProps {
  name: string;
  isFavorite: boolean;
  onToggle: () => void;
}

/** Puts a model at the top of the lists that people choose from. */
export function FavoriteButton({ name, isFavorite, onToggle }: FavoriteButtonProps) {
  return (
    <IconButton
      icon={Star}
      label={`Favorite ${name}`}
      tooltip="none"
      aria-pressed={isFavorite}
      onClick={onToggle}
      className="aria-pressed:bg-transparent aria-pressed:text-interactive-text aria-pressed:[&_svg]:fill-current"
    />
  );
}
