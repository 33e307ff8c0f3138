/*
 * The navigation rows for the two sides of the sidebar. The chat side adds or drops rows by what
 * the app offers, while the code side has a fixed pair, whose "New" may open a session in the
 * split view instead of following its link. Both lead to the same customize page, but the code
 * side passes its mode along in the search.
 */
import { Image, Plus, Shapes, SlidersHorizontal } from "lucide-react";
import type { MouseEvent } from "react";
import { useIsUnifiedChat } from "../../client/app-info.ts";
import { useShowImagesPage } from "../../client/media-queries.ts";
import { useSplitActions } from "../../session-list/split-view.ts";
import { CoworkIcon, ProjectIcon } from "./nav-icons.ts";
import { SidebarNavLink } from "./sidebar-nav-link.tsx";

export function ChatNavigation() {
  // In unified chat there is no separate entry for tasks, so the Cowork row goes.
  const isUnified = useIsUnifiedChat();
  const showsImages = useShowImagesPage();
  return (
    <>
      <SidebarNavLink to="/" exact icon={Plus}>
        New
      </SidebarNavLink>
      <SidebarNavLink to="/projects" icon={ProjectIcon}>
        Projects
      </SidebarNavLink>
      <SidebarNavLink to="/artifacts" icon={Shapes}>
        Artifacts
      </SidebarNavLink>
      {showsImages && (
        <SidebarNavLink to="/images" icon={Image}>
          Images
        </SidebarNavLink>
      )}
      {!isUnified && (
        <SidebarNavLink to="/work" exact icon={CoworkIcon}>
          Cowork
        </SidebarNavLink>
      )}
      <SidebarNavLink to="/customize" icon={SlidersHorizontal}>
        Customize
      </SidebarNavLink>
    </>
  );
}

export function CodeNavigation() {
  const { openNew } = useSplitActions();
  // `openNew` both acts and answers: true means that a cell took the new session. Otherwise the
  // click goes on to `/code` as usual.
  const beginInCell = (event: MouseEvent) => {
    // A click with a modifier key belongs to the browser, for example to open a new tab, so it
    // must not also start a session in a cell.
    if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return;
    // The link stays where it is when a cell of the split view takes the new session.
    if (openNew()) event.preventDefault();
  };
  return (
    <>
      <SidebarNavLink to="/code" exact icon={Plus} onClick={beginInCell}>
        New
      </SidebarNavLink>
      <SidebarNavLink to="/customize" search={{ mode: "code" }} icon={SlidersHorizontal}>
        Customize
      </SidebarNavLink>
    </>
  );
}
