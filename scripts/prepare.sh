# What the scripts share: whose folders they use, installing what is missing, configuring and building. Read by them, not
# run by itself.
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
program=$(basename "$0")

say() { echo "$program: $*" >&2; }
fail() {
  say "$*"
  exit 1
}

# Runs a long command whose output matters only when it fails.
quietly() {
  local log
  log=$(mktemp)
  "$@" >"$log" 2>&1 || {
    tail -n 30 "$log" >&2
    rm -f "$log"
    return 1
  }
  rm -f "$log"
}

# Root uses nobody else's folders, as the program itself (src/platform/system/folders.hpp).
if ((EUID == 0)); then
  for name in HOME TMPDIR "${!XDG_@}"; do
    place=${!name-}
    [[ $place == /* ]] || continue
    until [[ -e ${place:-/} ]]; do place=${place%/*}; done # one that isn't there yet would be made in somebody's folder
    [[ ! -O ${place:-/} ]] || continue
    say "${!name} is another user's, so root uses its own folder"
    unset "$name" DBUS_SESSION_BUS_ADDRESS
  done
  export HOME=${HOME-~root}
fi

as_root() {
  if ((EUID == 0)); then "$@"; else sudo "$@"; fi
}

missing_packages() {
  local line package installed
  installed=$'\n'$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' 2>/dev/null)$'\n'
  while read -r line; do
    [[ $line == \#* ]] && continue
    for package in $line; do
      [[ $installed == *$'\n'"installed $package"$'\n'* ]] || echo "$package"
    done
  done <"$root/scripts/packages.txt"
  command -v node >/dev/null || echo nodejs
  command -v npm >/dev/null || echo npm
}

install_missing() {
  local packages
  packages=$(missing_packages)
  packages=${packages//$'\n'/ }
  [[ -n $packages ]] || return 0
  command -v apt-get >/dev/null || fail "this needs Debian's packages, and there is no apt-get: $packages"
  ((EUID == 0)) || command -v sudo >/dev/null || fail "run it as root once, or install sudo: these packages are missing: $packages"
  say "installing $packages"
  quietly as_root apt-get update || fail "the lists of packages could not be read (apt-get update)"
  # shellcheck disable=SC2086
  quietly as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends \
    -o DPkg::Lock::Timeout=600 $packages || fail "the packages could not be installed"
}

# configure PRESET: a build folder notices by itself what has changed, but for the presets.
configure() {
  if [[ $root/build/$1/build.ninja -nt $root/CMakePresets.json ]]; then
    quietly cmake --build "$root/build/$1" --target build.ninja
  else
    say "configuring the build \"$1\""
    (cd "$root" && quietly cmake --preset "$1")
  fi || fail "the build \"$1\" could not be configured"
}

# build PRESET TARGET...: progress is for people; a log gets only what went wrong.
build() {
  local quiet=()
  [[ -t 1 ]] || quiet=(-- --quiet)
  cmake --build "$root/build/$1" --target "${@:2}" "${quiet[@]}" || fail "the program does not build: see above"
}
