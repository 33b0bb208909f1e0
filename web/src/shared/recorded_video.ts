// Reads single parts of a recording's video, which may be as long as its match: an MP4 in pieces that each begin with
// a whole picture, with an index at its end.

export interface Sample {
    time: number; // seconds of the file
    isWhole: boolean; // needs no picture before it
    data: Uint8Array<ArrayBuffer>;
}
interface Track {
    id: number;
    ticks: number; // in a second
}
export interface Piece {
    pictures: Sample[];
    sounds: Sample[];
}

interface Box {
    type: string;
    body: DataView;
    start: number; // of the whole box, in the file's bytes that were read
}

const textAt = (data: DataView, at: number) => String.fromCharCode(...new Uint8Array(data.buffer, data.byteOffset + at, 4));
const part = (data: DataView, from: number, to = data.byteLength) =>
    new DataView(data.buffer, data.byteOffset + from, to - from);
export const bytesOf = (data: DataView) => new Uint8Array(data.buffer as ArrayBuffer, data.byteOffset, data.byteLength);

const boxesIn = (data: DataView): Box[] => {
    const boxes: Box[] = [];
    for (let at = 0; at + 8 <= data.byteLength; ) {
        const short = data.getUint32(at);
        const size = short === 1 ? Number(data.getBigUint64(at + 8)) : short || data.byteLength - at;
        const head = short === 1 ? 16 : 8;
        if (size < head || at + size > data.byteLength) break; // goes on beyond what was read
        boxes.push({ type: textAt(data, at + 4), body: part(data, at + head, at + size), start: at });
        at += size;
    }
    return boxes;
};
const all = (data: DataView, type: string) => boxesIn(data).filter((box) => box.type === type).map(({ body }) => body);
const find = (data: DataView, ...path: string[]) =>
    path.reduce<DataView>((inside, type) => {
        const [found] = all(inside, type);
        if (!found) throw new Error(`no ${type} in the video`);
        return found;
    }, data);

/** Numbers one after the other */
class Reader {
    constructor(readonly data: DataView, private at = 0) {}
    u8 = () => this.data.getUint8(this.at++);
    u32 = () => this.data.getUint32((this.at += 4) - 4);
    i32 = () => this.data.getInt32((this.at += 4) - 4);
    u64 = () => Number(this.data.getBigUint64((this.at += 8) - 8));
    skip = (bytes: number) => void (this.at += bytes);
    rest = (bytes?: number) => part(this.data, this.at, bytes === undefined ? undefined : this.at + bytes);
}

// Times and what follows them are longer in the second form of these boxes.
const isLong = (box: DataView) => box.getUint8(0) === 1;

const trackOf = (trak: DataView): Track => {
    const head = find(trak, "tkhd");
    const media = find(trak, "mdia", "mdhd");
    return { id: head.getUint32(isLong(head) ? 20 : 12), ticks: media.getUint32(isLong(media) ? 20 : 12) };
};

/** What the decoder must know before the first picture */
const pictureConfig = (entry: DataView): VideoDecoderConfig => {
    const description = bytesOf(find(part(entry, 78), "avcC"));
    const codec = `avc1.${[...description.subarray(1, 4)].map((byte) => byte.toString(16).padStart(2, "0")).join("")}`;
    return { codec, description, codedWidth: entry.getUint16(24), codedHeight: entry.getUint16(26) };
};

/** How the sound is coded, as its decoder wants to know it: the first two bytes say all that it needs. */
const soundConfig = (entry: DataView) => {
    const reader = new Reader(find(part(entry, 28), "esds"), 4);
    // Descriptors lie in each other, each behind some bytes of the one around it.
    const before: Partial<Record<number, number>> = { 3: 3, 4: 13 };
    for (;;) {
        const tag = reader.u8();
        let length = 0;
        for (let more = true; more; ) {
            const byte = reader.u8();
            length = length * 128 + (byte & 127);
            more = byte > 127;
        }
        if (tag === 5) return reader.rest(2).getUint16(0);
        reader.skip(before[tag] ?? length);
    }
};

/** A sound's samples as a file of their own, which every decoder takes: each behind a head that says what it is. */
export const soundFile = (config: number, samples: readonly Sample[]) => {
    const kind = (config >> 11) - 1;
    const rate = (config >> 7) & 15;
    const channels = (config >> 3) & 15;
    const heads = samples.map(({ data: { length } }) => {
        const size = length + 7;
        const channelsAndSize = ((channels & 3) << 6) | (size >> 11);
        return [0xff, 0xf1, (kind << 6) | (rate << 2) | (channels >> 2), channelsAndSize, (size >> 3) & 255, ((size & 7) << 5) | 31, 0xfc];
    });
    return new Blob(samples.flatMap(({ data }, index) => [new Uint8Array(heads[index]!), data])).arrayBuffer();
};

const has = (flags: number, flag: number) => (flags & flag) !== 0;

/** The samples of one track in a piece; their data lies behind `moof` in the same bytes. */
const samplesOf = (traf: DataView, { ticks }: Track, data: DataView, moofStart: number): Sample[] => {
    const head = new Reader(find(traf, "tfhd"));
    const given = head.u32();
    head.skip(4 + (has(given, 0x1) ? 8 : 0) + (has(given, 0x2) ? 4 : 0));
    const usual = {
        duration: has(given, 0x8) ? head.u32() : 0,
        size: has(given, 0x10) ? head.u32() : 0,
        flags: has(given, 0x20) ? head.u32() : 0,
    };
    const began = new Reader(find(traf, "tfdt"));
    let time = isLong(began.data) ? (began.skip(4), began.u64()) : (began.skip(4), began.u32());
    let at = moofStart;
    return all(traf, "trun").flatMap((run) => {
        const reader = new Reader(run);
        const of = reader.u32();
        const count = reader.u32();
        if (has(of, 0x1)) at = moofStart + reader.i32();
        const first = has(of, 0x4) ? reader.u32() : undefined;
        return Array.from({ length: count }, (_, index) => {
            const duration = has(of, 0x100) ? reader.u32() : usual.duration;
            const size = has(of, 0x200) ? reader.u32() : usual.size;
            const own = has(of, 0x400) ? reader.u32() : usual.flags;
            const shownLater = has(of, 0x800) ? reader.i32() : 0;
            const flags = index === 0 && first !== undefined ? first : own;
            const sample = { time: (time + shownLater) / ticks, isWhole: !has(flags, 0x10000), data: bytesOf(part(data, at, at + size)) };
            time += duration;
            at += size;
            return sample;
        });
    });
};

const lengthOf = (mvhd: DataView) => {
    const ticks = mvhd.getUint32(isLong(mvhd) ? 20 : 12);
    return (isLong(mvhd) ? Number(mvhd.getBigUint64(24)) : mvhd.getUint32(16)) / ticks;
};

/** Where the pieces of a track begin: seconds and bytes */
const placesIn = (tfra: DataView, { id, ticks }: Track) => {
    const reader = new Reader(tfra, 4);
    if (reader.u32() !== id) return [];
    const lengths = reader.u32();
    const after = [lengths >> 4, lengths >> 2, lengths].reduce((sum, bits) => sum + (bits & 3) + 1, 0);
    return Array.from({ length: reader.u32() }, () => {
        const number = isLong(tfra) ? reader.u64 : reader.u32;
        const place = { time: number() / ticks, offset: number() };
        reader.skip(after);
        return place;
    });
};

export class RecordedVideo {
    readonly pictures: VideoDecoderConfig;
    readonly sounds?: number;
    readonly length: number; // seconds
    /** Where its pieces begin: seconds and bytes */
    readonly places: readonly { time: number; offset: number }[];
    private readonly indexBytes: number;
    private readonly pictureTrack: Track;
    private readonly soundTrack?: Track;

    private constructor(private readonly address: string, moov: DataView, mfra: DataView) {
        const tracks = all(moov, "trak");
        const ofKind = (kind: string) => tracks.find((trak) => textAt(find(trak, "mdia", "hdlr"), 8) === kind);
        const entryOf = (trak: DataView) => boxesIn(part(find(trak, "mdia", "minf", "stbl", "stsd"), 8))[0]!.body;
        const pictures = ofKind("vide");
        const sounds = ofKind("soun");
        if (!pictures) throw new Error("a video without pictures");
        this.pictures = pictureConfig(entryOf(pictures));
        this.pictureTrack = trackOf(pictures);
        if (sounds) {
            this.sounds = soundConfig(entryOf(sounds));
            this.soundTrack = trackOf(sounds);
        }
        this.length = lengthOf(find(moov, "mvhd"));
        this.places = all(mfra, "tfra").flatMap((tfra) => placesIn(tfra, this.pictureTrack));
        this.indexBytes = mfra.byteLength + 8;
    }

    /** As the web view wants to know it */
    get type() {
        const sounds = this.sounds === undefined ? "" : `, mp4a.40.${this.sounds >> 11}`;
        return `video/mp4; codecs="${this.pictures.codec}${sounds}"`;
    }

    /** What stands before the first piece */
    async head(signal: AbortSignal) {
        return read(this.address, `0-${this.places[0]!.offset - 1}`, signal);
    }

    async piece(index: number, signal: AbortSignal) {
        const next = this.places[index + 1];
        const data = await read(this.address, `${this.places[index]!.offset}-${next ? next.offset - 1 : ""}`, signal);
        return next ? data : part(data, 0, data.byteLength - this.indexBytes);
    }

    static async open(address: string, signal: AbortSignal) {
        const headBytes = 64 * 1024; // what stands before the first piece is much shorter
        const head = await read(address, `0-${headBytes - 1}`, signal);
        // Its index ends with the index's size.
        const index = await read(address, `-${(await read(address, "-4", signal)).getUint32(0)}`, signal);
        return new RecordedVideo(address, find(head, "moov"), find(index, "mfra"));
    }

    /** Everything between two seconds, and what must be decoded before it. */
    async *between(start: number, end: number, signal: AbortSignal): AsyncGenerator<Piece> {
        const first = Math.max(0, this.places.findLastIndex(({ time }) => time <= start));
        for (const [index, { time }] of this.places.entries())
            if (index >= first && time < end) yield this.pieceIn(await this.piece(index, signal));
    }

    private pieceIn(data: DataView): Piece {
        const samples = (track?: Track) =>
            boxesIn(data)
                .filter(({ type }) => type === "moof")
                .flatMap(({ body, start }) =>
                    all(body, "traf")
                        .filter((traf) => find(traf, "tfhd").getUint32(4) === track?.id)
                        .flatMap((traf) => samplesOf(traf, track!, data, start)),
                );
        return { pictures: samples(this.pictureTrack), sounds: samples(this.soundTrack) };
    }
}

const read = async (address: string, range: string, signal: AbortSignal) => {
    const answer = await fetch(address, { headers: { Range: `bytes=${range}` }, signal });
    if (answer.status !== 206) throw new Error(`part of a video not read: ${answer.status}`);
    return new DataView(await answer.arrayBuffer());
};
