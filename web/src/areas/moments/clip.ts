import { RecordedVideo, type Sample, soundFile } from "../../shared/recorded_video";
import { fromBase64, mixed, soundRate, WebmFile } from "../../shared/webm";

/** How a reminder looked and sounded, at its places in the clip. */
export interface Tracks {
    frames: { at: number; rect: [x: number, y: number, width: number, height: number]; image: number }[];
    images: string[];
    audio: { at: number; data: string; volume: number; speech: boolean }[];
    gameAudio?: boolean;
}

/** The part of a recording that a clip shows, in seconds of its video. */
export interface Part {
    start: number;
    end: number;
}

type Fail = (error: unknown) => void;

const framesASecond = 30;
const wholeEachSec = 4; // so that players can jump
const largest = { width: 1280, height: 720 };
const mostBytes = 17e6; // the program takes little more
const soundBitrate = 128_000;
const bestBitrate = 4e6;
const waitingAtMost = 6; // pictures: each takes megabytes

// While a reminder is on, pictures of it come several times a second. A longer gap is the end of one.
const longestGap = 1;
const lastStays = 0.4;

/** Which picture of the reminder there is at a moment of the clip; -1 for none. */
export const frameAt = (frames: Tracks["frames"], at: number) => {
    const index = frames.findLastIndex((frame) => frame.at <= at);
    const next = frames[index + 1];
    if (index < 0) return -1;
    const shown = frames[index]!.at;
    return at < shown + lastStays || (next && next.at - shown <= longestGap) ? index : -1;
};

/** What a clip has beside the match: 1 the reminder's look, 2 its sound, 4 its spoken line. */
export const tracksOf = ({ frames, audio }: Tracks) =>
    (frames.length ? 1 : 0) | (audio.some(({ speech }) => !speech) ? 2 : 0) | (audio.some(({ speech }) => speech) ? 4 : 0);

const sizeOf = ({ codedWidth = 0, codedHeight = 0 }: VideoDecoderConfig) => {
    const scale = Math.min(1, largest.width / codedWidth, largest.height / codedHeight);
    const even = (length: number) => 2 * Math.round((length * scale) / 2);
    return { width: even(codedWidth), height: even(codedHeight) };
};

/** Until the coder has room again; it has none any more when something fails. */
const room = async (coder: EventTarget, waiting: () => number, signal: AbortSignal) => {
    for (;;) {
        signal.throwIfAborted();
        if (waiting() <= waitingAtMost) return;
        await new Promise<void>((resolve) => {
            const wake = () => {
                signal.removeEventListener("abort", wake);
                resolve();
            };
            coder.addEventListener("dequeue", wake, { once: true });
            signal.addEventListener("abort", wake);
        });
    }
};

/** Gives back what it holds, also in the middle of its work. */
const end = (coder: VideoEncoder | VideoDecoder) => void (coder.state !== "closed" && coder.close());

/** Draws the match's pictures with the reminder's over them, and hands them to the file. */
class Drawing {
    private readonly canvas: OffscreenCanvas;
    private readonly context: OffscreenCanvasRenderingContext2D;
    private next = 0; // seconds of the clip
    private lastWhole = -Infinity;

    constructor(
        { width, height }: { width: number; height: number },
        readonly encoder: VideoEncoder,
        private readonly frames: Tracks["frames"],
        private readonly images: readonly ImageBitmap[],
    ) {
        this.canvas = new OffscreenCanvas(width, height);
        this.context = this.canvas.getContext("2d")!;
    }

    draw(picture: VideoFrame, at: number) {
        if (at < this.next - 1 / (4 * framesASecond)) return; // half of those of a recording with 60
        this.next = Math.max(this.next, at) + 1 / framesASecond;
        const { width, height } = this.canvas;
        this.context.drawImage(picture, 0, 0, width, height);
        const frame = this.frames[frameAt(this.frames, at)];
        const image = frame && this.images[frame.image];
        if (image) {
            const [x, y, w, h] = frame.rect;
            this.context.drawImage(image, x * width, y * height, w * width, h * height);
        }
        const drawn = new VideoFrame(this.canvas, { timestamp: at * 1e6 });
        const keyFrame = at >= this.lastWhole + wholeEachSec;
        if (keyFrame) this.lastWhole = at;
        this.encoder.encode(drawn, { keyFrame });
        drawn.close();
    }
}

const imageOf = (png: string) => createImageBitmap(new Blob([fromBase64(png)], { type: "image/png" }));

const decoded = (file: ArrayBuffer) => new OfflineAudioContext(2, 1, soundRate).decodeAudioData(file);

const soundsOf = ({ audio }: Tracks) =>
    Promise.all(audio.map(async ({ data, at, volume }) => ({ sound: await decoded(fromBase64(data).buffer), at, volume })));

const longestSampleSec = 0.2;

/** The game's sound. Where it was paused, it goes on in its place. */
const gameSounds = (config: number, samples: readonly Sample[], start: number) => {
    const runs: Sample[][] = [];
    samples.forEach((sample, index) => {
        const before = samples[index - 1];
        if (before && sample.time - before.time < longestSampleSec) runs.at(-1)!.push(sample);
        else runs.push([sample]);
    });
    return Promise.all(
        runs.map(async (run) => ({ sound: await decoded(await soundFile(config, run)), at: run[0]!.time - start, volume: 1 })),
    );
};

/** Draws the pictures of a part. Gives the game's sound that came with them. */
const drawPart = async (video: RecordedVideo, part: Part, drawing: Drawing, signal: AbortSignal, fail: Fail) => {
    const output = (picture: VideoFrame) => {
        const at = picture.timestamp / 1e6 - part.start;
        if (at >= 0 && at < part.end - part.start) drawing.draw(picture, at);
        picture.close();
    };
    const decoder = new VideoDecoder({ error: fail, output });
    decoder.configure(video.pictures);
    const heard: Sample[] = [];
    try {
        for await (const { pictures, sounds } of video.between(part.start, part.end, signal)) {
            heard.push(...sounds.filter(({ time }) => time < part.end));
            for (const { time, isWhole, data } of pictures) {
                decoder.decode(new EncodedVideoChunk({ type: isWhole ? "key" : "delta", timestamp: time * 1e6, data }));
                await room(decoder, () => decoder.decodeQueueSize, signal);
                await room(drawing.encoder, () => drawing.encoder.encodeQueueSize, signal);
            }
        }
        await decoder.flush();
        return heard;
    } finally {
        end(decoder);
    }
};

/** A part of a recording as a video of its own, with the reminder as the player saw and heard it. */
export const makeClip = async (address: string, part: Part, tracks: Tracks, stop: AbortSignal) => {
    const failure = new AbortController();
    const fail = (error: unknown) => failure.abort(error);
    const signal = AbortSignal.any([stop, failure.signal]);
    const length = part.end - part.start;
    const video = await RecordedVideo.open(address, signal);
    const gameSound = tracks.gameAudio ? video.sounds : undefined;
    const hasSound = tracks.audio.length > 0 || gameSound !== undefined;
    const size = sizeOf(video.pictures);
    const file = new WebmFile({ video: { codec: "V_VP8", ...size }, channels: hasSound ? 2 : undefined });
    const bitrate = Math.min(bestBitrate, (mostBytes * 8) / length - soundBitrate);
    const encoder = file.pictureEncoder({ codec: "vp8", ...size, bitrate, framerate: framesASecond }, fail);
    let heard: Sample[];
    try {
        const drawing = new Drawing(size, encoder, tracks.frames, await Promise.all(tracks.images.map(imageOf)));
        heard = await drawPart(video, part, drawing, signal, fail);
        await encoder.flush();
    } finally {
        end(encoder);
    }
    if (hasSound) {
        const ofGame = gameSound === undefined ? [] : await gameSounds(gameSound, heard, part.start);
        await file.add(await mixed([...ofGame, ...(await soundsOf(tracks))], length), soundBitrate);
    }
    return file.finish();
};
