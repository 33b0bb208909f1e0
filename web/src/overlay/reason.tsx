import { useState } from "preact/hooks";
import { steadyNow } from "../shared/clock";
import { useEnd } from "../shared/hooks";

export const readMs = 8_000;

/** Why something isn't there: long enough to be read, then never again. */
export const Reason = ({ text, end }: { text: string; end: () => void }) => {
    const [until] = useState(() => steadyNow() + readMs);
    useEnd(until, end);
    return <li class="reason">{text}</li>;
};
