/*
 * Fills the gallery when there is nothing in it, and offers the next step that this person can
 * take. Two facts decide the text and the button: whether a visible model exists, and whether the
 * account is an admin's.
 */
import { Link } from "@tanstack/react-router";
import { Image } from "lucide-react";
import { useAccount } from "../../client/account-queries.ts";
import { useImageModels } from "../../client/media-queries.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { Button } from "../../kit/button.tsx";
import { buttonClass } from "../../kit/button-class.ts";
import { EmptyState } from "../../kit/empty-state.tsx";

export function ImagesEmptyState() {
  const { data: models } = useImageModels();
  const { account } = useAccount();
  const openSettings = useOpenSettings();
  // Hidden models don't count. Undefined until the models are loaded, which is treated like having
  // none.
  const canMake = models?.some(({ hidden }) => !hidden);
  const isAdmin = account?.role === "admin";
  // A usable model wins over the role, so an admin with one is sent to a new chat as well. Without
  // one, only an admin gets the button to the provider settings; others get the text alone.
  const description = canMake
    ? "Ask for one in a chat, like “make a poster for the summer party”. Everything you make is kept here."
    : isAdmin
      ? "Add an image provider, then ask for an image in a chat."
      : "Ask an admin to add an image provider, then ask for an image in a chat.";
  return (
    <EmptyState
      icon={Image}
      title="No images yet"
      description={description}
      action={
        canMake ? (
          <Link to="/" className={buttonClass({ variant: "primary", size: "sm" })}>
            New chat
          </Link>
        ) : (
          isAdmin && (
            <Button size="sm" variant="primary" onClick={() => openSettings("image-providers")}>
              Add image provider
            </Button>
          )
        )
      }
      className="rounded-lg border py-14"
    />
  );
}
