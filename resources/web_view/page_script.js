(key, label) => {
    // Kept from the start, so that nothing the page loads later stands between it and the native side.
    const channel = window.webkit.messageHandlers.tarnivel;
    const { stringify } = JSON;
    // Stored records and other clients name files of a custom scheme as hosts. Here only the scheme's own form loads.
    const parse = (text) => JSON.parse(text.replace(/\bhttp:\/\/([a-z][a-z-]*)\.localhost\//g, "$1://localhost/"));

    const invoke = async (name, args = {}) => {
        const answer = await channel.postMessage(key + stringify([name, args]));
        const value = parse(answer.slice(1));
        if (answer[0] !== "+") throw value;
        return value;
    };

    // For each event the handlers, and the promise that the native side knows of them.
    const listeners = new Map();
    const listen = async (event, handler) => {
        let known = listeners.get(event);
        if (!known) {
            known = { handlers: new Set(), ready: invoke("plugin:event|listen", { event }) };
            listeners.set(event, known);
            known.ready.catch(() => listeners.delete(event));
        }
        const entry = { handler };
        known.handlers.add(entry);
        await known.ready;
        return async () => {
            if (!known.handlers.delete(entry) || known.handlers.size > 0) return;
            listeners.delete(event);
            await invoke("plugin:event|unlisten", { event });
        };
    };
    const hear = (event, payload) => {
        const value = parse(payload);
        for (const { handler } of [...(listeners.get(event)?.handlers ?? [])]) {
            try {
                handler(value);
            } catch (error) {
                reportError(error);
            }
        }
    };

    // Events in their order, each as two lines: its name and its payload.
    const receive = (events) => {
        const lines = events.split("\n");
        for (let at = 0; at + 1 < lines.length; at += 2) hear(lines[at], lines[at + 1]);
    };

    const operation = (name) => (args) => invoke("plugin:window|" + name, args);
    const tarnivel = {
        invoke,
        listen,
        emit: (event, payload = null) => invoke("plugin:event|emit", { event, payload }),
        emitTo: (window, event, payload = null) => invoke("plugin:event|emit_to", { window, event, payload }),
        window: {
            label,
            close: operation("close"),
            show: operation("show"),
            hide: operation("hide"),
            minimize: operation("minimize"),
            unminimize: operation("unminimize"),
            maximize: operation("maximize"),
            unmaximize: operation("unmaximize"),
            focus: operation("set_focus"),
            startDragging: operation("start_dragging"),
            setSize: operation("set_size"),
            setPosition: operation("set_position"),
            setAlwaysOnTop: (on) => invoke("plugin:window|set_always_on_top", { on }),
            setIgnoreCursorEvents: (on) => invoke("plugin:window|set_ignore_cursor_events", { on }),
            setVisibleAreas: (areas) => invoke("plugin:window|set_visible_areas", { areas }),
            title: operation("title"),
            isVisible: operation("is_visible"),
            isMinimized: operation("is_minimized"),
            isMaximized: operation("is_maximized"),
            isFocused: operation("is_focused"),
            scaleFactor: operation("scale_factor"),
            outerPosition: operation("outer_position"),
            outerSize: operation("outer_size"),
            innerSize: operation("inner_size"),
            monitors: operation("available_monitors"),
        },
    };
    Object.defineProperty(tarnivel, "receive", { value: receive });
    Object.defineProperty(window, "tarnivel", { value: Object.freeze(tarnivel) });
}
