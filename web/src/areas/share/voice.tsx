import { useState } from "preact/hooks";
import { call } from "../../shared/call";
import { Await, Button, LinkToShare, Notice, Row, Section, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { source, sources, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { useRoomAttempts } from "./attempts";
import * as texts from "./texts";

interface VoiceRoom {
    status: "idle" | "creating" | "active" | "reconnecting";
    enabled: boolean;
    shareUrl: string;
    shareCode: string;
    viewerCount: number;
    shortcut: string;
    recording: boolean;
    lastError: string;
}

const voiceRoom = source({
    ask: async () => (await call<{ room: VoiceRoom }>("voice_room_status")).room,
    event: "tarn:voice-room-state",
    brings: "value",
});

/** Whether the game itself does something by this key. */
const gameUses = sources((shortcut: string) => ({
    ask: async () => {
        const args = { action: "shortcut-check", shortcut };
        return (await call<{ gameBindingCheck: { conflict: boolean } }>("voice_room_control", args)).gameBindingCheck.conflict;
    },
}));

const control = (action: string) => () => call("voice_room_control", { action });

const Setup = ({ busy, begin }: { busy: boolean; begin: (name: string) => unknown }) => {
    const t = useTexts(texts);
    const [name, setName] = useState("");
    return (
        <>
            <p class="room-note">{t.voice.what}</p>
            <Row label={t.draft.name}>
                <input class="field" maxLength={40} spellcheck={false} value={name} onInput={(event) => setName(event.currentTarget.value)} />
            </Row>
            <div class="room-button">
                <Button disabled={busy} do={() => begin(name.trim())}>
                    {t.voice.open}
                </Button>
            </div>
        </>
    );
};

const Room = ({ room }: { room: VoiceRoom }) => {
    const t = useTexts(texts);
    const { value: isTaken } = useSource(gameUses(room.shortcut));
    const { attempt, busy, isOffered, refusal } = useRoomAttempts();
    if (!isOffered) return <State kind="empty" text={t.notOffered} />;
    const problem = refusal ?? room.lastError;
    if (room.status === "creating" && !problem) return <State kind="loading" text={t.creating} />;
    return (
        <>
            {problem && <Notice tone="warning" text={problem} />}
            {!room.enabled ? (
                <Setup busy={busy} begin={(name) => attempt(() => call("voice_room_start", { name }))} />
            ) : (
                <>
                    <LinkToShare url={room.shareUrl} />
                    <p class="room-note">{[t.draft.code(room.shareCode), t.draft.viewers(room.viewerCount), room.recording && t.voice.recording].filter(Boolean).join(" · ")}</p>
                    <p class="room-note">{t.voice.how(room.shortcut)}</p>
                    {isTaken && <p class="room-note">{t.voice.taken(room.shortcut)}</p>}
                    <div class="room-buttons">
                        <Button disabled={busy} do={() => attempt(control("stop"))}>
                            {t.stop}
                        </Button>
                        <Button disabled={busy} do={() => attempt(control("renew"))}>
                            {t.voice.renew}
                        </Button>
                        <Button disabled={busy} do={() => attempt(control("rotate"))}>
                            {t.voice.rotate}
                        </Button>
                        <Button do={() => open("/settings/shortcuts")}>{t.voice.changeKey}</Button>
                    </div>
                </>
            )}
        </>
    );
};

/** Short lines that the player says in the game, for friends to read. */
export const Voice = () => {
    const t = useTexts(texts);
    return (
        <Section title={t.voice.title}>
            <Await of={voiceRoom}>{(room) => <Room room={room} />}</Await>
        </Section>
    );
};
