/*
 * Explains that the address has no page and links to the start. The link takes its look from
 * buttonClass, so it resembles a button but navigates as a link.
 */
import { Link } from "@tanstack/react-router";
import { Compass } from "lucide-react";
import { buttonClass } from "../kit/button-class.ts";
import { EmptyState } from "../kit/empty-state.tsx";

/** For an address that leads nowhere. */
export function UnknownPage() {
  return (
    <EmptyState
      icon={Compass}
      title="There is no such page"
      description="The link may be old, or cut off."
      action={
        <Link to="/" className={buttonClass({})}>
          Go to the start
        </Link>
      }
      className="m-auto"
    />
  );
}
