/** Tells the height of a visual whenever it changes, at most once a frame. */
export function createHeightReports(
  container: HTMLElement,
  report: (height: number) => void,
): () => void {
  let isScheduled = false;
  let last = 0;
  const measure = () => {
    isScheduled = false;
    const height = Math.max(
      1,
      Math.ceil(
        Math.max(
          container.getBoundingClientRect().height,
          container.scrollHeight,
          document.body.getBoundingClientRect().height,
        ),
      ),
    );
    if (height === last) return;
    last = height;
    report(height);
  };
  const schedule = () => {
    if (isScheduled) return;
    isScheduled = true;
    requestAnimationFrame(measure);
  };
  new ResizeObserver(schedule).observe(container);
  new MutationObserver(schedule).observe(container, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  });
  window.addEventListener("resize", schedule);
  // Pictures and the like, anywhere in the page.
  document.addEventListener("load", schedule, { capture: true });
  void document.fonts.ready.then(schedule);
  return schedule;
}
