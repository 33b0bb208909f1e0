import { ArrayBufferTarget, Muxer, type MuxerOptions } from "webm-muxer";

// The web view has encoders but no recorder, so what they give is put into a file here.

export const soundRate = 48_000; // the only one that Opus has
const packet = soundRate / 50; // what the encoder makes of more has one time for all its parts

/** A sound in its place, in seconds from the start. */
export interface PlacedSound {
    sound: AudioBuffer;
    at: number;
    volume: number;
}

/** Several sounds as one, as long as is asked for. */
export const mixed = (sounds: readonly PlacedSound[], seconds: number, channels = 2) => {
    const mix = new OfflineAudioContext(channels, packet * Math.ceil((seconds * soundRate) / packet), soundRate);
    for (const { sound, at, volume } of sounds) {
        const source = new AudioBufferSourceNode(mix, { buffer: sound });
        source.connect(new GainNode(mix, { gain: volume })).connect(mix.destination);
        source.start(Math.max(0, at), Math.max(0, -at));
    }
    return mix.startRendering();
};

/** Without this, encoders that are the page's first media end its process. */
const prepareMedia = () => void document.createElement("video").canPlayType("video/webm");

export class WebmFile {
    private readonly target = new ArrayBufferTarget();
    private readonly muxer: Muxer<ArrayBufferTarget>;

    constructor(tracks: { video?: MuxerOptions<ArrayBufferTarget>["video"]; channels?: number }) {
        prepareMedia();
        const audio = tracks.channels && { codec: "A_OPUS", numberOfChannels: tracks.channels, sampleRate: soundRate };
        this.muxer = new Muxer({
            target: this.target,
            video: tracks.video,
            audio: audio || undefined,
            firstTimestampBehavior: "permissive", // pictures and sound stay together
        });
    }

    pictureEncoder(config: VideoEncoderConfig, fail: (error: unknown) => void) {
        const output: EncodedVideoChunkOutputCallback = (chunk, about) => this.muxer.addVideoChunk(chunk, about);
        const encoder = new VideoEncoder({ output, error: fail });
        encoder.configure(config);
        return encoder;
    }

    /** A sound that `mixed` has made */
    async add(sound: AudioBuffer, bitrate: number) {
        const { numberOfChannels, length } = sound;
        const output: EncodedAudioChunkOutputCallback = (chunk, about) => this.muxer.addAudioChunk(chunk, about);
        const encoder = new AudioEncoder({ output, error: () => {} }); // flush() tells of it
        encoder.configure({ codec: "opus", sampleRate: soundRate, numberOfChannels, bitrate });
        for (let from = 0; from < length; from += packet) {
            const data = new Float32Array(packet * numberOfChannels);
            for (let channel = 0; channel < numberOfChannels; ++channel)
                data.set(sound.getChannelData(channel).subarray(from, from + packet), channel * packet);
            const timestamp = (from / soundRate) * 1e6;
            const piece = new AudioData({
                format: "f32-planar", sampleRate: soundRate, numberOfFrames: packet, numberOfChannels, timestamp, data,
            });
            encoder.encode(piece);
            piece.close();
        }
        await encoder.flush();
        encoder.close();
    }

    /** The whole file */
    finish() {
        this.muxer.finalize();
        return new Uint8Array(this.target.buffer);
    }
}

const bytesAtOnce = 32 * 1024; // more arguments than that no call takes

export const toBase64 = (bytes: Uint8Array) => {
    let text = "";
    for (let at = 0; at < bytes.length; at += bytesAtOnce)
        text += String.fromCharCode(...bytes.subarray(at, at + bytesAtOnce));
    return btoa(text);
};
export const fromBase64 = (text: string) => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
