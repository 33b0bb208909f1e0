// The launcher's texts. Their meaning: src/launcher/view.ts.
const zh = {
    checking: "正在检查更新",
    starting: "正在启动",
    updating: (version: string) => `正在更新到 ${version}`,
    installing: (version: string) => `正在安装 ${version}`,
    installNote: "装好后会自动重新打开",
    reinstalling: (version: string) => `正在重新安装 ${version}`,
    reinstallNote: "上次没装上，这次会先关掉残留的程序",
    failed: "更新没有完成",
    failNote: (seconds: number) => `连不上更新服务，${seconds} 秒后先用现在的版本打开`,
    packageNote: (seconds: number) => `安装包无法验证或保存，${seconds} 秒后先用现在的版本打开`,
    installFailNote: (seconds: number) => `安装未能启动，${seconds} 秒后先用现在的版本打开`,
    mainTimedOut: "客户端启动超时",
    mainTimedOutNote: "界面还没准备好。可以继续等待，或重试启动。",
    left: (seconds: number) => (seconds < 60 ? `剩 ${seconds} 秒` : `剩 ${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`),
    retry: "重试",
    close: "退出 Tarnivel",
    beta: "BETA",
};

export type Texts = typeof zh;

const en: Texts = {
    checking: "Checking for updates",
    starting: "Starting",
    updating: (version) => `Updating to ${version}`,
    installing: (version) => `Installing ${version}`,
    installNote: "Tarnivel reopens when it's done",
    reinstalling: (version) => `Reinstalling ${version}`,
    reinstallNote: "Leftover processes are closed first this time",
    failed: "Update didn't finish",
    failNote: (seconds) => `Couldn't reach the update service. Opening this version in ${seconds}s.`,
    packageNote: (seconds) => `Couldn't verify or save the update. Opening this version in ${seconds}s.`,
    installFailNote: (seconds) => `Couldn't start the installer. Opening this version in ${seconds}s.`,
    mainTimedOut: "Tarnivel is taking longer to start",
    mainTimedOutNote: "Wait for the client to open, or retry startup.",
    left: (seconds) => (seconds < 60 ? `${seconds}s left` : `${Math.floor(seconds / 60)}m ${seconds % 60}s left`),
    retry: "Retry",
    close: "Quit Tarnivel",
    beta: "BETA",
};

export const textsFor = (locale: string): Texts => (locale === "en-US" ? en : zh);
