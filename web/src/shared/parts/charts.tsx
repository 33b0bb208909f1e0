import { useState } from "preact/hooks";
import { matchTime, number } from "../formats";
import { useTexts } from "../texts";
import { thinned } from "./chart_points";
import * as texts from "./texts";

// Drawn in a square of 100 that is stretched to the chart's room; strokes keep their width.
const stretched = { viewBox: "0 0 100 100", preserveAspectRatio: "none" };

export interface Line {
    name: string;
    tone: "accent" | "good" | "bad" | "info" | "soft";
    /** Seconds of the match, and the value then. */
    points: readonly (readonly [number, number])[];
}

/** As the line shows it, which goes straight from one point to the next. */
const valueAt = ({ points }: Line, time: number) => {
    const before = points.findLast(([at]) => at <= time);
    const after = points.find(([at]) => at > time);
    if (!before || !after) return before?.[1];
    const [from, value] = before, [to, next] = after;
    return value + ((next - value) * (time - from)) / (to - from);
};

/**
 * Values over the time of a match. `at` is the moment that the page shows, `open` hears where the player clicks;
 * `marks` are moments such as deaths.
 */
export const TimeChart = (props: {
    lines: readonly Line[];
    length: number;
    at?: number;
    marks?: readonly number[];
    open?: (second: number) => unknown;
    format?: (value: number) => string;
}) => {
    const [pointer, setPointer] = useState<number>();
    const { length, format = number } = props;
    const values = props.lines.flatMap(({ points }) => points.map(([, value]) => value));
    const low = Math.min(0, ...values);
    const high = Math.max(0, ...values);
    const range = high - low || 1;
    const x = (time: number) => (100 * time) / length;
    const y = (value: number) => 96 - (92 * (value - low)) / range;
    const timeOf = (event: MouseEvent & { currentTarget: Element }) => {
        const { left, width } = event.currentTarget.getBoundingClientRect();
        return Math.min(length, Math.max(0, ((event.clientX - left) / width) * length));
    };
    const seen = pointer ?? props.at;
    return (
        <figure class="time-chart">
            <figcaption>
                {props.lines.map((line) => {
                    const value = seen === undefined ? undefined : valueAt(line, seen);
                    return (
                        <span class={line.tone}>
                            {line.name} {value !== undefined && <b>{format(value)}</b>}
                        </span>
                    );
                })}
                {seen !== undefined && <time>{matchTime(seen)}</time>}
            </figcaption>
            <svg
                {...stretched}
                class={props.open ? "clickable" : ""}
                onPointerMove={(event) => setPointer(timeOf(event))}
                onPointerLeave={() => setPointer(undefined)}
                onClick={(event) => void props.open?.(Math.floor(timeOf(event)))}
            >
                <path class="zero" d={`M0 ${y(0)}H100`} />
                {props.marks?.map((time) => <path class="mark" d={`M${x(time)} 90V100`} />)}
                {props.lines.map(({ points, tone }) => (
                    <path class={tone} d={`M${thinned(points).map(([time, value]) => `${x(time).toFixed(2)} ${y(value).toFixed(2)}`).join("L")}`} />
                ))}
                {seen !== undefined && <path class="moment" d={`M${x(seen)} 0V100`} />}
            </svg>
            <footer>
                <span>0:00</span>
                <span>{matchTime(length)}</span>
            </footer>
        </figure>
    );
};

export interface Bar {
    name: string;
    note?: string;
    value: number;
    /** What stands beside it, if not the value. */
    text?: string;
}

export const Bars = ({ bars }: { bars: readonly Bar[] }) => {
    const most = Math.max(...bars.map(({ value }) => value), 0) || 1;
    return (
        <dl class="bars">
            {bars.map(({ name, note, value, text }) => (
                <div>
                    <dt>
                        {name} {note && <small>{note}</small>}
                    </dt>
                    <dd>
                        <svg {...stretched} aria-hidden="true">
                            <rect width={(100 * value) / most} height="100" />
                        </svg>
                        {text ?? number(value)}
                    </dd>
                </div>
            ))}
        </dl>
    );
};

/** The latest matches, oldest first: won ones above the line and filled, lost ones below it and outlined. */
export const Form = ({ won }: { won: readonly boolean[] }) => {
    const t = useTexts(texts);
    const wins = won.filter(Boolean).length;
    const record = t.record(wins, won.length - wins);
    return (
        <figure class="form">
            <svg viewBox="0 0 384 48" role="img" aria-label={`${t.lastMatches(won.length)}: ${record}`}>
                <path d="M0 24H384" />
                {won.map((win, index) => (
                    <rect class={win ? "win" : "loss"} x={index * 19.5 + (win ? 0 : 0.75)} y={win ? 1 : 27.75} width={win ? 14 : 12.5} height={win ? 20 : 18.5} rx="2" />
                ))}
            </svg>
            <figcaption>{record}</figcaption>
        </figure>
    );
};
