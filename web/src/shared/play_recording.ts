import { bytesOf, RecordedVideo } from "./recorded_video";

const aheadSec = 12; // that are read before they are played

const happened = (target: EventTarget, events: readonly string[], signal: AbortSignal) =>
    new Promise<void>((resolve, reject) => {
        signal.throwIfAborted();
        for (const event of events) target.addEventListener(event, () => resolve(), { once: true, signal });
        signal.addEventListener("abort", () => reject(signal.reason), { once: true });
    });

/**
 * Plays a recording piece by piece, until the signal. Left alone, the web view can't jump in a video of this kind unless
 * it copies the whole of it first, which may be gigabytes. Fails for one of another kind before it has touched the player.
 */
export const playRecording = async (player: HTMLVideoElement, address: string, signal: AbortSignal) => {
    const video = await RecordedVideo.open(address, signal);
    const source = new MediaSource();
    player.src = URL.createObjectURL(source);
    await happened(source, ["sourceopen"], signal);
    URL.revokeObjectURL(player.src);

    const buffer = source.addSourceBuffer(video.type);
    const ready = () => happened(buffer, ["updateend"], signal);
    const isThere = (time: number) => {
        const { buffered } = buffer;
        return Array.from({ length: buffered.length }).some((_, index) => buffered.start(index) <= time && time < buffered.end(index));
    };
    const forgetOthers = async () => {
        const { currentTime } = player;
        for (const [from, to] of [[0, currentTime - 2], [currentTime + 2 * aheadSec, Infinity]] as const)
            if (from < to) {
                buffer.remove(from, to);
                await ready();
            }
    };
    const add = async (data: DataView) => {
        try {
            buffer.appendBuffer(bytesOf(data));
        } catch (failure) {
            if ((failure as DOMException).name !== "QuotaExceededError") throw failure;
            await forgetOthers();
            buffer.appendBuffer(bytesOf(data));
        }
        await ready();
    };
    source.duration = video.length;
    await add(await video.head(signal));

    const { places } = video;
    const endOf = (index: number) => places[index + 1]?.time ?? video.length;
    const isMissing = (index: number, from: number) =>
        endOf(index) > from && places[index]!.time < from + aheadSec && !isThere((places[index]!.time + endOf(index)) / 2);
    for (;;) {
        const missing = places.findIndex((_, index) => isMissing(index, player.currentTime));
        if (missing >= 0) await add(await video.piece(missing, signal));
        else {
            const isWhole = player.currentTime + aheadSec >= video.length;
            if (isWhole && source.readyState === "open") source.endOfStream(); // so that it ends there, and doesn't wait
            await happened(player, ["timeupdate", "seeking"], signal);
        }
    }
};
