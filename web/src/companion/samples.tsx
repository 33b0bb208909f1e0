import type { Samples } from "../../gallery/sample";
import { Figure, type Posture, type Temper } from "./figure";

const tempers: Temper[] = ["viviro", "didi", "general_default"];
const postures: Posture[] = ["rest", "listening", "thinking", "answering", "quiet", "asleep", "deaf"];

// The river between two woods, as a match shows it, beside an empty desktop by day and by night.
const River = () => (
    <svg class="ground" viewBox="0 0 8 8" preserveAspectRatio="none">
        <path d="M0 0H8V8H0Z" fill="#4d6b3a" />
        <path d="M0 2Q3 3 4 4T8 6V8Q5 6 4 5.5T0 4Z" fill="#3f8796" />
        <path d="M0 0H2L1 2ZM6 0L8 3V0ZM2 8L4 6.5 5 8ZM6 2L7 3 6 3.5 5 2.5Z" fill="#2c4427" />
        <path d="M3 0L8 5V4L4 0ZM0 5L3 8H2L0 6Z" fill="#9a8a5c" />
    </svg>
);
const grounds = { day: null, night: null, match: <River /> };

const Sheet = ({ of, size }: { of: Posture[]; size: "small" | "large" | "half" }) => (
    <div class={`sheet ${size}`}>
        {Object.entries(grounds).map(([name, ground], index) =>
            tempers
                .filter((_, temper) => size === "small" || temper === index)
                .map((temper) => (
                    <div class={name}>
                        {ground}
                        {of.map((posture) => (
                            <div class="place">
                                <Figure temper={temper} posture={posture} large={size !== "small"} />
                            </div>
                        ))}
                    </div>
                )),
        )}
    </div>
);

export default {
    small: { show: () => <Sheet of={postures} size="small" />, style: "companion", size: [560, 720] },
    large: { show: () => <Sheet of={["rest"]} size="large" />, style: "companion", size: [924, 468] },
    "large, half the size": { show: () => <Sheet of={postures} size="half" />, style: "companion", size: [1106, 714] },
} satisfies Samples;
