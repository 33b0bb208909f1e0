import "./figure.css";

/** As whom the companion appears. */
const tempers = ["viviro", "didi", "general_default"] as const;
export type Temper = (typeof tempers)[number];
export const temperOf = (persona: string | null) => tempers.find((temper) => temper === persona) ?? "viviro";

/** What it is doing; "deaf" when it can't hear the player. */
export type Posture = "rest" | "listening" | "thinking" | "answering" | "quiet" | "asleep" | "deaf";

interface Props {
    temper: Temper;
    posture: Posture;
}

// The program's mark come alive: its two arms are the ears, and its light hangs between them. The small figure is the
// head alone, drawn on 64 by 64; the large one carries the same head.

/** How far the ears are turned up from where the mark has its arms; without a number they hang. */
const earTurns: Partial<Record<Posture, readonly [left: number, right: number]>> = {
    rest: [0, 0],
    listening: [38, 38],
    thinking: [-2, 34],
    answering: [16, 16],
    quiet: [-6, -6],
};
const cockedEar = 26;

const raisedEar = {
    outline: "M-6 5C-8-8 2-19 14-20C20.5-20.5 21.5-13.5 17-11.500C11-8.5 7-4 6 5Z",
    inside: "M0-1.500C1-8 6.5-13.5 13.5-15.3",
};
const hangingEar = {
    outline: "M-4-4.500C9-9 19.5 3 20.8 19C21.3 26.5 13 27.5 11.3 20.500C9 11 6 1.5-4-4.500Z",
    inside: "M10.5 1.500C13.5 6.5 15.5 13 16.2 19.5",
};

const Ears = ({ temper, posture, part }: Props & { part: keyof typeof raisedEar }) => {
    const turns = earTurns[posture];
    const [left, right] = turns ?? [0, 0];
    const shape = (turns ? raisedEar : hangingEar)[part];
    const cocked = temper === "didi" && posture === "rest" ? cockedEar : 0;
    return (
        <>
            <path d={shape} transform={`matrix(-1 0 0 1 22.5 32) rotate(${-left})`} />
            <path d={shape} transform={`translate(41.5 32) rotate(${-right - cocked})`} />
        </>
    );
};

const WholeEars = (props: Props) => (
    <>
        <g class="skin">
            <Ears {...props} part="outline" />
        </g>
        <g class="inside">
            <Ears {...props} part="inside" />
        </g>
    </>
);

/** The right one, around its middle. */
const eyes = {
    open: "M0-7.200A6 7.2 0 0 1 0 7.200A6 7.2 0 0 1 0-7.200Z",
    wide: "M0-8.200A6.6 8.2 0 0 1 0 8.200A6.6 8.2 0 0 1 0-8.200Z",
    warm: "M0-7.200C4-7.2 6-3.5 6 .5C6 3 5.5 4.5 4.5 5.500Q0 2-4.5 5.500C-5.5 4.5-6 3-6 .5C-6-3.5-4-7.2 0-7.200Z",
    sharp: "M-5.6-2.800L5.1-4.400C5.8-3 6-1.5 6 0A6 7.2 0 0 1-6 0C-6-1-5.9-2-5.6-2.800Z",
    worried: "M-4-6.400L6-1.500C6.3 4 4 7.2 0 7.200C-4 7.2-6 4-6 0C-6-2.5-5.2-5-4-6.400Z",
};
const eyesOf = ({ temper, posture }: Props) => {
    if (posture === "listening") return eyes.wide;
    if (posture === "deaf") return eyes.worried;
    if (temper === "didi") return eyes.sharp;
    return temper === "viviro" && posture !== "thinking" ? eyes.warm : eyes.open;
};

const Eyes = ({ blinks, ...props }: Props & { blinks?: boolean }) => {
    if (blinks || props.posture === "asleep") return <path class="line" d="M15.5 47Q21 51 26.5 47M37.5 47Q43 51 48.5 47" />;
    const shape = eyesOf(props);
    const pupils = { thinking: "M24 41.5v2M43 41.5v2", deaf: "M23 45v2M41 45v2" }[props.posture as string] ?? "M22.5 43.500v2.500M41.5 43.500v2.500";
    return (
        <g class="eyes" transform={props.posture === "thinking" ? "translate(1.5 -2.5)" : undefined}>
            <path d={shape} transform="matrix(-1 0 0 1 21 45)" />
            <path d={shape} transform="translate(43 45)" />
            <path class="pupils" d={pupils} />
            <path class="glints" d={pupils} />
        </g>
    );
};

const mouthAtRest: Record<Temper, string> = {
    viviro: "M28.5 54Q32 57 35.5 54",
    didi: "M28.5 55.500Q33 56.5 36 53",
    general_default: "M29 55Q32 56 35 55",
};
const mouths: Partial<Record<Posture, string>> = {
    listening: "M31 56H33",
    thinking: "M29.5 56L34 55",
    answering: "M27.5 53Q32 52 36.5 53Q36 59 32 59Q28 59 27.5 53Z",
    quiet: "", // behind its hands
    asleep: "M30.5 55Q32 56 33.5 55",
    deaf: "M28.5 57Q32 54 35.5 57",
};

const skull = "M32 25.500C45.5 25.5 56.5 32.5 56.5 45C56.5 56.5 46 62.5 32 62.500C18 62.5 7.5 56.5 7.5 45C7.5 32.5 18.5 25.5 32 25.500Z";

const Head = ({ blinks, ...props }: Props & { blinks?: boolean }) => {
    const { temper, posture } = props;
    const hang = !earTurns[posture];
    return (
        <g class="head">
            <g class="rim">
                <Ears {...props} part="outline" />
                <path d={skull} />
            </g>
            {!hang && <WholeEars {...props} />}
            <path class="body" d={skull} />
            <Eyes {...props} blinks={blinks} />
            <path class="mouth" d={mouths[posture] ?? mouthAtRest[temper]} />
            {hang && (
                <g class="hanging">
                    <WholeEars {...props} />
                </g>
            )}
            <circle class="light" cx="32" cy={posture === "asleep" ? 20 : 15.5} r="4" />
        </g>
    );
};

const Limbs = ({ shape }: { shape: string }) => (
    <g class="limbs">
        <path class="limb-rim" d={shape} />
        <path d={shape} />
    </g>
);

/** From the shoulders over the elbows to the hands. */
const arms: Record<Posture, string> = {
    rest: "M112 314C84 328 82 352 94 374M188 314C216 328 218 352 206 374",
    listening: "M112 314C84 328 82 352 94 374M188 314C234 320 254 300 242 264",
    thinking: "M112 314C70 342 96 364 140 350M188 314C240 322 222 284 180 276",
    answering: "M112 314C84 328 82 352 94 374M188 314C222 338 248 330 260 300",
    quiet: "M112 314C78 314 86 274 132 262M188 314C222 314 214 274 168 262",
    asleep: "M112 314C88 344 106 372 138 376M188 314C212 344 194 372 162 376",
    deaf: "M112 314C78 338 52 330 40 302M188 314C222 338 248 330 260 302",
};
const armsAtRest: Record<Temper, string> = {
    viviro: "M112 314C72 342 98 364 141 352M188 314C228 342 202 364 159 352",
    didi: "M112 314C58 322 66 356 104 368M188 314C216 328 218 352 206 374",
    general_default: arms.rest,
};
const shoulders = "M114 312H114M186 312H186"; // without a seam

const trunk = "M150 250C192 250 210 326 210 378C210 418 186 434 150 434C114 434 90 418 90 378C90 326 108 250 150 250Z";
const feet =
    "M98 440C98 426 110 420 123 420C136 420 145 428 145 440C145 447 140 448 122 448C104 448 98 447 98 440Z" +
    "M202 440C202 426 190 420 177 420C164 420 155 428 155 440C155 447 160 448 178 448C196 448 202 447 202 440Z";

const tilts: Partial<Record<Posture, number>> = { listening: 4, thinking: -4, asleep: 5 };

interface Shown extends Props {
    blinks?: boolean;
}

const Small = (props: Shown) => (
    <>
        <Head {...props} />
        {props.posture === "quiet" && <Limbs shape="M21.5 59L28.5 55M42.5 59L35.5 55" />}
    </>
);

const Large = (props: Shown) => (
    <>
        <path class="rim" d={trunk + feet} />
        <path class="skin" d={feet} />
        <path class="body" d={trunk} />
        <g transform={`translate(13.5 10) scale(4.33) rotate(${tilts[props.posture] ?? 0} 32 62)`}>
            <Head {...props} />
        </g>
        <Limbs shape={props.posture === "rest" ? armsAtRest[props.temper] : arms[props.posture]} />
        <path class="shoulders" d={shoulders} />
    </>
);

export const Figure = ({ large, ...props }: Shown & { large?: boolean }) => (
    <svg class={`figure ${large ? "large" : "small"} ${props.posture}`} viewBox={large ? "0 0 300 460" : "0 0 64 64"}>
        <defs>
            <linearGradient id="body" x1="0" y1="0" x2="0" y2="1">
                <stop offset="0" stop-color="#36424f" />
                <stop offset="1" stop-color="#1a2028" />
            </linearGradient>
            <linearGradient id="eye" x1="0" y1="0" x2="0" y2="1">
                <stop offset=".3" stop-color="#f6f8fa" />
                <stop offset="1" stop-color="#b9c6d3" />
            </linearGradient>
        </defs>
        {large ? <Large {...props} /> : <Small {...props} />}
    </svg>
);
