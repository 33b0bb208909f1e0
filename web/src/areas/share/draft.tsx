import { useState } from "preact/hooks";
import { call } from "../../shared/call";
import { clockTime } from "../../shared/formats";
import { Await, Button, Choice, LinkToShare, Notice, Row, Section, State } from "../../shared/parts";
import { source } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { useRoomAttempts } from "./attempts";
import * as texts from "./texts";

interface DraftRoom {
    status: string;
    enabled: boolean;
    share_url: string;
    share_code: string;
    room_name: string;
    viewer_count: number;
    /** In seconds or milliseconds; 0: nobody knows. */
    expires_at: number;
    access_required: boolean;
    last_error: string;
}

const draftRoom = source({
    ask: async () => (await call<{ room: DraftRoom }>("share_room_get_state")).room,
    event: "tarn:share-room-state",
    brings: "value",
});

const firstInMs = 10_000_000_000;
const inMs = (time: number) => (time < firstInMs ? time * 1000 : time);

const lengths = ["300", "1800", "3600", "7200"] as const;
type Visibility = "full" | "anonymous" | "off";

const Setup = ({ busy, open }: { busy: boolean; open: (payload: object) => unknown }) => {
    const t = useTexts(texts).draft;
    const [roomName, setName] = useState("");
    const [accessPassword, setPassword] = useState("");
    const [scoutVisibility, setVisibility] = useState<Visibility>("full");
    const [seconds, setSeconds] = useState<(typeof lengths)[number]>("1800");
    const field = (text: string, write: (text: string) => void, label: string, longest: number) => (
        <Row label={label}>
            <input class="field" maxLength={longest} spellcheck={false} value={text} onInput={(event) => write(event.currentTarget.value)} />
        </Row>
    );
    return (
        <>
            {field(roomName, setName, t.name, 40)}
            {field(accessPassword, setPassword, t.password, 64)}
            <Row group label={t.players} note={t.playersNote}>
                <Choice label={t.players} value={scoutVisibility} options={t.visibility} change={setVisibility} />
            </Row>
            <Row group label={t.length}>
                <Choice label={t.length} value={seconds} options={t.lengths} change={setSeconds} />
            </Row>
            <div class="room-button">
                <Button disabled={busy} do={() => open({ roomName, accessPassword, scoutVisibility, ttlSeconds: Number(seconds) })}>
                    {t.open}
                </Button>
            </div>
        </>
    );
};

const Open = ({ room }: { room: DraftRoom }) => {
    const t = useTexts(texts).draft;
    const facts = [
        room.share_code && t.code(room.share_code),
        t.viewers(room.viewer_count),
        room.expires_at > 0 && t.until(clockTime(inMs(room.expires_at))),
        room.access_required && t.asksPassword,
    ];
    return (
        <>
            {room.room_name && <h3>{room.room_name}</h3>}
            <LinkToShare url={room.share_url} />
            <p class="room-note">{facts.filter(Boolean).join(" · ")}</p>
        </>
    );
};

const Room = ({ room }: { room: DraftRoom }) => {
    const t = useTexts(texts);
    const { attempt, busy, isOffered, refusal } = useRoomAttempts();
    if (!isOffered) return <State kind="empty" text={t.notOffered} />;
    if (room.status === "creating") return <State kind="loading" text={t.creating} />;
    const problem = refusal ?? room.last_error;
    return (
        <>
            {problem && <Notice tone="warning" text={problem} />}
            {room.enabled ? (
                <>
                    <Open room={room} />
                    <Button disabled={busy || room.status === "stopping"} do={() => attempt(() => call("share_room_stop_bp"))}>
                        {t.stop}
                    </Button>
                </>
            ) : (
                <>
                    <p class="room-note">{room.status === "expired" || room.status === "ended" ? t.draft.over : t.draft.what}</p>
                    <Setup busy={busy} open={(payload) => attempt(() => call("share_room_create_bp", { payload }))} />
                </>
            )}
        </>
    );
};

/** The player's champion select, for friends who have the link. */
export const Draft = () => {
    const t = useTexts(texts);
    return (
        <Section title={t.draft.title}>
            <Await of={draftRoom}>{(room) => <Room room={room} />}</Await>
        </Section>
    );
};
