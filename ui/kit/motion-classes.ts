/** Stops an endless animation for people who asked for less motion, here or in their system. */
export const reducedMotionClass =
  "motion-reduce:animate-none in-data-[motion=reduced]:animate-none";
