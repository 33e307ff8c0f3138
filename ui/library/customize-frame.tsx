/*
 * Lays out three tabs whose selection lives in the URL's search parameters instead of component
 * state. Choosing a tab navigates, and the new search value comes back as the selected tab, so a
 * link or a reload opens the same one. The panels come from the caller; until they exist, each tab
 * shows a loading line.
 */
import { useNavigate, useSearch } from "@tanstack/react-router";
import type { ReactNode } from "react";
import { Tab, TabList, TabPanel, Tabs } from "../kit/tabs.tsx";
import { LibraryPage } from "./library-page.tsx";
import { LoadingLine } from "./loading-line.tsx";

/**
 * The keys serve as tab values, as the tab parameter in the URL and as keys of the panels, and
 * their order is the order of the tabs.
 */
const labels = { skills: "Skills", connectors: "Connectors", plugins: "Plugins" } as const;

type CustomizeTab = keyof typeof labels;

const tabs = Object.keys(labels) as CustomizeTab[];

interface CustomizeFrameProps {
  /** What each tab shows; absent until it is known what the person may see. */
  panels: Readonly<Record<CustomizeTab, ReactNode>> | undefined;
}

/** What extends the assistant, in tabs. */
export function CustomizeFrame({ panels }: CustomizeFrameProps) {
  // A URL without the parameter shows the skills. The loose mode reads the search of whichever
  // route is matched, so its type has to be given by hand.
  const { tab = "skills" } = useSearch({ strict: false }) as { tab?: CustomizeTab };
  const navigate = useNavigate();
  // Spreads the earlier search first, so other parameters survive a change of tab.
  const show = (next: CustomizeTab) =>
    void navigate({
      to: "/customize",
      search: ((before: object) => ({ ...before, tab: next })) as never,
      // Back leaves the page instead of going through the tabs.
      replace: true,
    });
  return (
    <LibraryPage
      title="Customize"
      description="Skills Velmora can use, connectors to other services, and plugins that bundle them."
    >
      <Tabs value={tab} onValueChange={show}>
        <TabList>
          {tabs.map((one) => (
            <Tab key={one} value={one}>
              {labels[one]}
            </Tab>
          ))}
        </TabList>
        {tabs.map((one) => (
          <TabPanel key={one} value={one} className="pt-6">
            {panels ? (
              <div className="flex flex-col gap-7">{panels[one]}</div>
            ) : (
              <LoadingLine label={`Loading ${labels[one].toLowerCase()}`} />
            )}
          </TabPanel>
        ))}
      </Tabs>
    </LibraryPage>
  );
}
