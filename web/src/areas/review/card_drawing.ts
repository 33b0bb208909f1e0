/** What a match looks like as a picture that is sent to friends. */
export interface Card {
    result?: { text: string; win: boolean };
    champion: string;
    portrait?: CanvasImageSource;
    /** Such as "8 / 2 / 11" */
    score?: string;
    length: string;
    headline: string;
}

export const cardSize = { width: 1200, height: 630 };
const edge = 72;
const portraitSize = 176;
const lineHeight = 60;
const mostLines = 3;

/** Breaks between words, and in Chinese between what are words there. */
const linesOf = (text: string, fits: (line: string) => boolean) => {
    const lines = [""];
    for (const { segment } of new Intl.Segmenter(document.documentElement.lang, { granularity: "word" }).segment(text)) {
        const last = lines.at(-1)!;
        // A comma never begins a line.
        if (!last || fits(last + segment.trimEnd()) || /^\p{P}+$/u.test(segment)) lines[lines.length - 1] = last + segment;
        else lines.push(segment.trimStart());
    }
    if (lines.length <= mostLines) return lines;
    const kept = lines.slice(0, mostLines);
    let last = kept.pop()!.trimEnd();
    while (!fits(`${last}…`)) last = last.slice(0, -1);
    return [...kept, `${last}…`];
};

export const drawCard = (canvas: HTMLCanvasElement, card: Card) => {
    const { width, height } = Object.assign(canvas, cardSize);
    const draw = canvas.getContext("2d")!;
    const style = getComputedStyle(document.documentElement);
    const colour = (name: string) => style.getPropertyValue(`--${name}`).trim();
    const letters = (size: number, weight: number) => (draw.font = `${weight} ${size}px ${style.fontFamily}`);
    const write = (text: string, x: number, y: number, tone: string, widest?: number) => {
        draw.fillStyle = colour(tone);
        draw.fillText(text, x, y, widest);
    };
    const box = (x: number, y: number, w: number, h: number, round: number) => {
        draw.beginPath();
        draw.roundRect(x, y, w, h, round);
    };

    draw.fillStyle = colour("ink");
    draw.fillRect(0, 0, width, height);
    draw.fillStyle = colour("accent");
    draw.fillRect(0, height - 8, width, 8);

    letters(40, 500);
    const lines = card.headline ? linesOf(card.headline, (line) => draw.measureText(line).width <= width - 2 * edge) : [];
    const top = (height - portraitSize - (lines.length && 48 + lineHeight * lines.length)) / 2;

    // The first letter stands in for a portrait, as everywhere.
    draw.save();
    box(edge, top, portraitSize, portraitSize, 24);
    draw.fillStyle = colour("raised");
    draw.fill();
    draw.clip();
    if (card.portrait) draw.drawImage(card.portrait, edge, top, portraitSize, portraitSize);
    else {
        letters(80, 500);
        draw.textAlign = "center";
        write([...card.champion][0] ?? "", edge + portraitSize / 2, top + 116, "soft");
    }
    draw.restore();

    const beside = edge + portraitSize + 40;
    letters(64, 600);
    const score = card.score ?? "";
    const scorePlace = width - edge - draw.measureText(score).width;
    write(score, scorePlace, top + 110, "text");
    letters(56, 600);
    write(card.champion, beside, top + 72, "text", scorePlace - beside - 32);
    letters(32, 500);
    let place = beside;
    if (card.result) {
        const tone = card.result.win ? "good" : "bad";
        const wide = draw.measureText(card.result.text).width + 40;
        box(place, top + 108, wide, 56, 12);
        draw.strokeStyle = draw.fillStyle = colour(tone);
        draw.lineWidth = 2;
        if (card.result.win) {
            draw.globalAlpha = 0.2;
            draw.fill();
            draw.globalAlpha = 1;
        } else draw.stroke();
        write(card.result.text, place + 20, top + 147, tone);
        place += wide + 24;
    }
    write(card.length, place, top + 147, "soft");

    letters(40, 500);
    lines.forEach((line, index) => write(line, edge, top + portraitSize + 88 + lineHeight * index, "text"));
    letters(24, 500);
    draw.textAlign = "right";
    write("Tarnivel", width - edge, height - 36, "soft");
};
