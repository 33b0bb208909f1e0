import type { Download } from "./state";

// The smoothed speed of one download, from the progress that is reported now and then.
export class DownloadSpeed {
    #before: (Download & { at: number }) | null = null;
    #speed = 0;

    /** Bytes per second; 0 while it isn't known. The time is in milliseconds of a clock that never goes back. */
    next(download: Download, at: number): number {
        const before = this.#before;
        const continues =
            before !== null &&
            download.downloaded > 0 &&
            download.downloaded >= before.downloaded &&
            download.state === before.state &&
            download.version === before.version;
        if (continues && at <= before.at) return this.#speed;
        this.#before = { ...download, at };
        if (!continues) return (this.#speed = 0);

        const sample = ((download.downloaded - before.downloaded) * 1000) / (at - before.at);
        return (this.#speed = this.#speed === 0 ? sample : 0.7 * this.#speed + 0.3 * sample);
    }

    /** Something else was shown in between. */
    reset(): void {
        this.#before = null;
        this.#speed = 0;
    }
}
