import { call, Failure } from "../../shared/call";
import { native } from "../../shared/native";
import { speak } from "../../shared/sound";
import { voiceControl } from "../../shared/speaker";
import { currentLocale } from "../../shared/texts";

interface Sample {
    token: string;
    text: string;
    locale: string;
}
const renewMs = 1000;

/** Speaks a sentence with this voice, until the coach has something to say. Rejects with why it can't be heard now. */
export const hear = async (voiceId: string) => {
    const payload = { op: "voice_sample", action: "request", voiceId, locale: currentLocale() };
    const { token, text, locale } = await call<Sample>("coach_voice_control", { payload });
    const ask = (action: string) => voiceControl<{ granted: boolean; reason: string }>("voice_sample", { action, token });
    const { granted, reason } = await ask("claim");
    if (!granted) throw new Failure(reason);

    const stop = new AbortController();
    const renew = () => ask("renew").then((answer) => answer.granted || stop.abort(), () => stop.abort());
    const renewing = setInterval(renew, renewMs);
    const listening = native.listen<{ token?: string }>("tarn:voice-playback-interrupt", (line) => {
        if (line.token === token) stop.abort();
    });
    try {
        const { end } = await speak(text, locale, stop.signal, voiceId);
        await end;
    } catch {
        throw new Failure("no_voice");
    } finally {
        clearInterval(renewing);
        await ask("release");
        void (await listening)();
    }
};
