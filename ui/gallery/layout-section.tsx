/*
 * Shows tabs, a draggable splitter between two panes and a disclosure. The splitter is the part
 * with a flow of its own: previews write the width straight to the page, and only the committed
 * value becomes React state.
 */
import { useRef, useState } from "react";
import { DisclosureChevron } from "../kit/disclosure-chevron.tsx";
import { Splitter } from "../kit/splitter.tsx";
import { Tab, TabList, TabPanel, Tabs } from "../kit/tabs.tsx";
import { GallerySection } from "./gallery-section.tsx";

export function LayoutSection() {
  // Needed twice: to set the width during a drag and to measure the space that the panes share.
  const panes = useRef<HTMLDivElement>(null);
  // The left pane's part of the whole as a fraction, so 0.4 is 40%. The splitter gets 0.2 and 0.8
  // as its limits, and a reset returns to 0.4.
  const [share, setShare] = useState(0.4);
  const [open, setOpen] = useState(false);
  // Changes the CSS variable that the left pane takes its width from, without a render for each
  // movement. A preview of 0.5 sets it to "50%"; the commit then stores 0.5, and the next render
  // writes the same width. Before the panes are mounted it does nothing.
  const layOut = (value: number) => panes.current?.style.setProperty("--left", `${value * 100}%`);
  return (
    <GallerySection title="Layout">
      <Tabs defaultValue="diff">
        <TabList>
          <Tab value="diff">Diff</Tab>
          <Tab value="files">Files</Tab>
          <Tab value="terminal" disabled>
            Terminal
          </Tab>
        </TabList>
        <TabPanel value="diff" className="py-3">
          What has changed.
        </TabPanel>
        <TabPanel value="files" className="py-3">
          What is there.
        </TabPanel>
      </Tabs>
      <div
        ref={panes}
        style={{ "--left": `${share * 100}%` } as React.CSSProperties}
        className="flex h-32"
      >
        <div id="left-pane" className="w-(--left) rounded-md bg-fill-ghost-hover" />
        <Splitter
          orientation="vertical"
          label="Width of the left pane"
          controls="left-pane"
          value={share}
          min={0.2}
          max={0.8}
          measure={() => panes.current?.offsetWidth ?? 0}
          onPreview={layOut}
          onCommit={setShare}
          onReset={() => setShare(0.4)}
        />
        <div className="flex-1 rounded-md bg-fill-ghost-hover" />
      </div>
      <div>
        <button
          type="button"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
          className="flex items-center gap-1.5 rounded-sm text-muted"
        >
          Thought for 4 seconds <DisclosureChevron open={open} />
        </button>
        {open && <p className="mt-1">Dough rises twice for two reasons.</p>}
      </div>
    </GallerySection>
  );
}
