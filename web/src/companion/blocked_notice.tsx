import { useTexts } from "../shared/texts";
import { SettingsLink } from "./chat_box";
import type { Temper } from "./figure";
import { DressedFigure, usePicture } from "./look";
import * as texts from "./texts";

const reasons = ["terminal", "queue_suspended", "runtime_suspended"] as const;
export type Blocked = (typeof reasons)[number];

/** What keeps the companion from doing anything at all, the gravest first. */
export const blockedBy = (blockReasons: readonly string[]) => reasons.find((reason) => blockReasons.includes(reason));

export const BlockedNotice = ({ reason, temper }: { reason: Blocked; temper: Temper }) => {
    const { title, text } = useTexts(texts).blocked[reason];
    const posture = reason === "queue_suspended" ? "thinking" : "deaf";
    return (
        <section class="panel notice" role="status">
            <DressedFigure picture={usePicture(posture)} temper={temper} posture={posture} />
            <div>
                <h1>{title}</h1>
                <p>{text}</p>
                {reason === "terminal" && <SettingsLink group="account" />}
            </div>
        </section>
    );
};
