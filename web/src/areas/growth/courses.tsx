import type { ComponentChildren } from "preact";

export interface Course {
    name: string;
    note?: string;
    /** One for each match, the oldest first. */
    values: readonly number[];
    /** What stands beside it: the average. */
    text: string;
    /** By how much it has changed lately. */
    change?: string;
    fewerIsBetter?: boolean;
}

const Columns = ({ values }: { values: readonly number[] }) => {
    const most = Math.max(...values) || 1;
    return (
        <svg viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
            {values.map((value, match) => {
                const height = Math.max(3, (100 * value) / most); // a match without any is still one
                return <rect x={match * 5} width="3.6" y={100 - height} height={height} class={value ? undefined : "none"} />;
            })}
        </svg>
    );
};

// What rounds to nothing is neither good nor bad.
const toneOf = (change = "", fewerIsBetter = false) =>
    /^[+−]/.test(change) ? (change.startsWith("−") === fewerIsBetter ? "good" : "bad") : undefined;

/** What was measured, match by match. */
export const Courses = ({ courses, children }: { courses: readonly Course[]; children?: ComponentChildren }) => (
    <>
        <dl class="courses">
            {courses.map(({ name, note, values, text, change, fewerIsBetter }) => (
                <div key={name}>
                    <dt>
                        {name} {note && <small>{note}</small>}
                    </dt>
                    <dd>
                        <Columns values={values.slice(-20)} />
                    </dd>
                    <dd>
                        <b>{text}</b>
                    </dd>
                    <dd class={toneOf(change, fewerIsBetter)}>{change}</dd>
                </div>
            ))}
        </dl>
        {children}
    </>
);
