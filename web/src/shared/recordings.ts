import { ownAddress } from "./own_address";

const files = "tarn-overlay://localhost/";
let player: Promise<string> | undefined;

const findPlayer = async () => {
    const answer = await fetch(`${files}recording-player`);
    if (!answer.ok) throw new Error(`recordings can't be played: ${answer.status}`);
    return answer.text();
};

/** Where the page can play and read a recording that the program names: at its own addresses no video plays. */
export const playable = async (address: string) => {
    const own = ownAddress(address);
    if (!own.startsWith(files)) return address;
    player ??= findPlayer().catch((error: unknown) => {
        player = undefined; // perhaps next time
        throw error;
    });
    return (await player) + own.slice(files.length);
};
