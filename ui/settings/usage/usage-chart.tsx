/*
 * Draws one stacked bar per day, with a segment for each mode it is given. The days go to the
 * chart as they are, and each mode names the field that its bar reads, so the objects that feed
 * the bars also feed the tooltip. Colours come in as text colours: the class sets the colour, and
 * the bar fills itself with currentColor.
 */
import {
  Bar,
  BarChart,
  type BarShapeProps,
  BarStack,
  CartesianGrid,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from "recharts";
import { classNames } from "../../kit/class-names.ts";
import { formatUsageNumber } from "./usage-format.ts";
import { type UsageDay, type UsageMode, usageModeColors, usageModeLabels } from "./usage-modes.ts";

interface UsageChartProps {
  days: readonly UsageDay[];
  /**
   * Bottom of the stack first. The tooltip turns this order round.
   */
  modes: readonly UsageMode[];
}

/**
 * Follows the reader's locale, unlike the numbers on the other axis, which are formatted as US
 * English.
 */
const shortDay = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric" });
/** Without a time, the text would be read as midnight in UTC. */
const dayLabel = (day: string) => shortDay.format(new Date(`${day}T00:00:00`));

const axisText = { fontSize: 11, fill: "var(--vm-text-muted)" };

/** Loaded on its own: the chart component is larger than the settings. */
export default function UsageChart({ days, modes }: UsageChartProps) {
  return (
    <ResponsiveContainer width="100%" height={200}>
      <BarChart
        data={[...days]}
        margin={{ top: 8, right: 0, bottom: 0, left: 0 }}
        maxBarSize={24}
        title="Tokens by day"
      >
        <CartesianGrid vertical={false} stroke="var(--vm-border-subtle)" />
        <XAxis
          dataKey="day"
          tickFormatter={dayLabel}
          tickLine={false}
          axisLine={{ stroke: "var(--vm-border)" }}
          minTickGap={24}
          tick={axisText}
        />
        <YAxis
          width={44}
          allowDecimals={false}
          axisLine={false}
          tickLine={false}
          tickFormatter={formatUsageNumber}
          tick={axisText}
        />
        <Tooltip
          cursor={{ fill: "var(--vm-fill-ghost-hover)", stroke: "none" }}
          isAnimationActive={false}
          content={({ active, payload }) => {
            // Whichever segment comes first, its payload is the whole day, so one entry is enough.
            // The list can be empty, hence the optional access.
            const day: UsageDay | undefined = payload[0]?.payload;
            return active && day ? <DayTooltip day={day} modes={modes} /> : null;
          }}
        />
        <BarStack radius={[4, 4, 0, 0]}>
          {modes.map((mode) => (
            <Bar
              key={mode}
              dataKey={mode}
              name={usageModeLabels[mode]}
              fill="currentColor"
              shape={Segment}
              className={usageModeColors[mode]}
              isAnimationActive={false}
            />
          ))}
        </BarStack>
      </BarChart>
    </ResponsiveContainer>
  );
}

/** Keeps off the segment below. An outline would do that too, but hides the stack's round corners. */
function Segment({ x, y, width, height, fill, background }: BarShapeProps) {
  // Without this, the minimum height below would draw a line for a mode that used nothing that
  // day.
  if (height <= 0) return null;
  // The bottom edge of the plot, as y grows downwards.
  const floor = (background?.y ?? 0) + (background?.height ?? 0);
  // With the floor at 180, a segment from 100 to 150 has another below it and loses 2 pixels at
  // its lower end. One that ends at 180 stands on the axis and keeps its full height. The half
  // pixel allows for rounding.
  const gap = y + height < floor - 0.5 ? 2 : 0;
  // A segment of 2.5 pixels would shrink to 0.5, so it is held at 1 to stay visible.
  return <rect x={x} y={y} width={width} height={Math.max(1, height - gap)} fill={fill} />;
}

/**
 * Lists just the modes with tokens on that day, even if the chart has bars for more. A day without
 * any still gets its date and a line that says so.
 */
function DayTooltip({ day, modes }: { day: UsageDay; modes: readonly UsageMode[] }) {
  // In the order in which the eye meets them, from the top of the bar down.
  const used = modes.filter((mode) => day[mode] > 0).toReversed();
  return (
    <div className="min-w-32 rounded-md border border-border bg-surface-popover px-2.5 py-2 text-sm shadow-popover">
      <p className="font-name">{dayLabel(day.day)}</p>
      {used.length === 0 && <p className="text-muted">No usage</p>}
      {used.map((mode) => (
        <p key={mode} className="flex items-center gap-1.5 text-secondary">
          <span
            aria-hidden
            className={classNames("size-2 rounded-full bg-current", usageModeColors[mode])}
          />
          {usageModeLabels[mode]}
          <span className="ml-auto pl-3 text-primary tabular-nums">
            {formatUsageNumber(day[mode])}
          </span>
        </p>
      ))}
    </div>
  );
}
