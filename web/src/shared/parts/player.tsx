import type { ComponentChildren } from "preact";
import { useTexts } from "../texts";
import { Picture } from "./picture";
import * as texts from "./texts";

/** Won or lost; to be told apart without colour too. */
export const Result = ({ win }: { win: boolean }) => {
    const t = useTexts(texts);
    return <span class={`result ${win ? "win" : "loss"}`}>{win ? t.win : t.loss}</span>;
};

export type Tone = "go" | "prepare" | "danger" | "stable" | "muted";
const shapes: Record<Tone, string> = { go: "●", prepare: "▲", danger: "◆", stable: "■", muted: "▬" };

/** A state at a glance, always with its word. */
export const Light = ({ tone, children }: { tone: Tone; children: ComponentChildren }) => (
    <span class={`light ${tone}`}>
        <i aria-hidden="true">{shapes[tone]}</i>
        {children}
    </span>
);

/** `name` is the player's, or the champion's where there is no player to name. Champion 0 is none: his name says why. */
export const Player = (props: {
    champion: { id: number | string; name: string };
    name?: string;
    role?: string;
    rank?: string;
    /** Opponents are smaller than the player. */
    small?: boolean;
}) => {
    const { champion, name = champion.name } = props;
    const note = [name === champion.name ? "" : champion.name, props.role, props.rank].filter(Boolean).join(" · ");
    return (
        <span class={`player ${props.small ? "small" : ""}`}>
            <Picture of="champion" id={champion.id} name={champion.id ? champion.name : ""} size={props.small ? 24 : 40} />
            <span>
                <b>{name}</b>
                {note && !props.small && <small>{note}</small>}
            </span>
        </span>
    );
};
