#!/bin/bash
# Fetches the 3D engine (Blender 4.2 or later) and the PrusaSlicer command line for Debian into one folder,
# without root and without touching the system's own packages.
#
#   fetch_engine.sh [DEST]       default: $PELMORA_ENGINE, else ~/.cache/engine
#
# The programs come from Debian 13's packages, fetched and verified by apt from the mirror this machine
# already uses, unpacked into DEST and started with the C library unpacked beside them. So they run alike on
# Debian 12 and 13. A finished DEST is left as it is. The last two lines printed are the two programs' paths.
#
#   ENGINE_SUITE=sid       another Debian suite (a newer Blender), in its own DEST
#   ENGINE_MIRROR=URL      another Debian mirror
set -euo pipefail

say() { echo "fetch_engine: $*" >&2; }
fail() { say "$@"; exit 1; }

case "${1:-}" in
  -h|--help) sed -n '2,/^set/{/^#/s/^# \{0,1\}//p}' "$0"; exit 0;;
  -*) fail "unknown option $1 (see --help)";;
esac
[ $# -le 1 ] || fail "one folder at most (see --help)"

dest=${1:-${PELMORA_ENGINE:-${XDG_CACHE_HOME:-${HOME:?}/.cache}/engine}}
suite=${ENGINE_SUITE:-trixie}

system=$(. /etc/os-release 2>/dev/null && echo "${ID:-} ${VERSION_ID:-}") || system=
case $system in
  "debian 12"|"debian 13") ;;
  *) fail "this works on Debian 12 and 13 only, not on '${system:-an unknown system}'; there Pelmora and npm test fetch Blender's own build";;
esac
[ "$(dpkg --print-architecture)" = amd64 ] || fail "this works on 64-bit PCs (amd64) only"

mkdir -p "$dest" || fail "can't make the folder $dest"
dest=$(cd "$dest" && pwd)
case $dest in *[:\;]*) fail "the folder's path may not hold ':' or ';'";; esac

exec 9>"$dest/.lock"
flock 9                                    # a second run waits for the first

finish() {
  local b p
  b=$(echo "$dest"/blender-*/blender) p=$(echo "$dest"/prusa-slicer-*/prusa-slicer)
  # The first start also compiles Blender's own scripts, which makes the next ones quicker.
  "$b" -b --factory-startup --python-exit-code 1 --python-expr 'import numpy' >/dev/null 2>&1 </dev/null ||
    fail "$b doesn't start; delete $dest and try again"
  "$p" --help >/dev/null 2>&1 </dev/null || fail "$p doesn't start; delete $dest and try again"
  printf '%s\n' "$b" "$p"
  exit 0
}
if [ -e "$dest/.ready" ]; then
  [ "$(cat "$dest/.ready")" = "$suite" ] ||
    fail "$dest holds the programs of Debian $(cat "$dest/.ready"); choose another folder for $suite"
  finish
fi

# Pelmora reads this script's process id and progress from .fetching, and shows the owner the error in .failed.
step() { echo "$$ $1" >"$dest/.fetching"; }
give_up() { echo "$*" >"$dest/.failed" || true; fail "$@"; }
rm -f "$dest/.failed"
trap 'rm -f "$dest/.fetching"' EXIT
step downloading

free=$(df -Pk "$dest" | awk 'NR==2 {print int($4/1024)}')
[ "$free" -ge 3000 ] ||
  give_up "Setting up the 3D engine needs 3 GB of free disk space in $dest, which has $free MB. Free up some space."

# ---- the packages, fetched by an apt of its own ------------------------------

mirror=${ENGINE_MIRROR:-$(apt-get indextargets --format '$(RELEASE) $(REPO_URI)' 'Created-By: Packages' |
  awk '$1 ~ /^(bookworm|trixie|stable|oldstable)$/ {print $2; exit}')}
[ -n "$mirror" ] ||
  give_up "The 3D engine comes from Debian's servers, and this computer knows none. Run 'sudo apt-get update', or name one in ENGINE_MIRROR."

rm -rf "$dest"/root "$dest"/blender-* "$dest"/prusa-slicer-*
# The packages that an interrupted run has already downloaded are kept in this folder and used again.
work=$dest/.work
mkdir -p "$work"/{etc/apt.conf.d,etc/preferences.d,lists/partial,cache/archives/partial}
keys=$(ls /usr/share/keyrings/debian-archive-keyring.{gpg,pgp} 2>/dev/null | head -1) || true
[ -n "$keys" ] || give_up "The 3D engine's download can't be checked without the package debian-archive-keyring. Install it."
echo "deb [signed-by=$keys] $mirror $suite main" >"$work/etc/sources.list"

# Declares large fonts as installed, so that apt doesn't download them. Only PrusaSlicer's window needs them.
for p in fonts-noto-cjk fonts-noto-core; do
  printf 'Package: %s\nStatus: install ok installed\nVersion: 99999\nArchitecture: all\nMulti-Arch: foreign\nMaintainer: none\nDescription: left out\n\n' "$p"
done >"$work/status"

{
  apt-config dump Acquire                  # keeps this machine's proxy and similar settings
  cat <<END
Dir::Etc "$work/etc/";
Dir::Etc::netrc "/etc/apt/auth.conf";
Dir::Etc::netrcparts "/etc/apt/auth.conf.d";
Dir::State "$work/";
Dir::State::lists "$work/lists";
Dir::State::status "$work/status";
Dir::Cache "$work/cache";
Dir::Cache::archives "$work/cache/archives";
APT::Architecture "amd64";
APT::Architectures { "amd64"; };
APT::Install-Recommends "false";
APT::Sandbox::User "";
Acquire::Languages "none";
Acquire::Retries "5";
APT::Update::Error-Mode "any";
Debug::NoLocking "true";
END
} >"$work/apt.conf"
own_apt() { APT_CONFIG=$work/apt.conf apt-get -qq "$@"; }

say "fetching Blender and PrusaSlicer of Debian $suite"
own_apt update >&2 ||
  give_up "Couldn't get the list of the 3D engine's packages from Debian's server. Check the internet connection and the computer's date."
own_apt install -y --download-only blender prusa-slicer python3-numpy python3-cattr python3-requests \
  libegl1 libgl1 libegl-mesa0 libglx-mesa0 libgl1-mesa-dri >&2 </dev/null ||
  give_up "Couldn't download the 3D engine from Debian's server. Check the internet connection."

# ---- unpacking -----------------------------------------------------------------

step unpacking
say "unpacking"
root=$dest/root
mkdir -p "$root/usr/lib" "$root/usr/bin"
ln -s usr/lib "$root/lib"
unpack() {                                 # folders, libraries and data; no system programs
  local deb
  for deb; do
    dpkg-deb --fsys-tarfile "$deb" | tar -x -C "$root" --no-same-owner --keep-directory-symlink \
      --exclude='./[!u.]*' --exclude='./usr/sbin' --exclude='./usr/libexec' \
      --exclude='./usr/lib/systemd' --exclude='./usr/lib/udev' --exclude='./usr/lib/dbus-1.0' \
      --exclude='./usr/share/doc' --exclude='./usr/share/man' --exclude='./usr/share/locale' \
      --exclude='./usr/share/info' --exclude='./usr/share/lintian' --exclude='./usr/share/icons' \
      --exclude='./usr/share/fonts' || return 255
  done
}
export -f unpack
export root
printf '%s\0' "$work"/cache/archives/*.deb |
  xargs -0 -P "$(nproc)" -n 8 bash -c 'set -o pipefail; unpack "$@"' unpack ||
  give_up "Couldn't unpack the 3D engine in $dest. Check that the disk has room."
find "$root" -type f -perm /6000 -exec chmod ug-s {} +
find "$root/usr/bin" -mindepth 1 ! -name blender ! -name prusa-slicer -delete

# ---- the two executables ---------------------------------------------------------

version() { dpkg-deb -f "$(ls "$work/cache/archives/$1"_*.deb)" Version | sed 's/^[0-9]*://; s/[-+~].*//'; }
bv=$(version blender) pv=$(version prusa-slicer)
dpkg --compare-versions "$bv" ge 4.2 ||
  give_up "Debian $suite has Blender $bv, and the 3D engine needs 4.2 or later. Name a newer one in ENGINE_SUITE."

launcher() {                               # file, program, extra environment
  cat >"$1" <<END
#!/bin/sh
# Starts $2 with the C library it was built for. The process keeps its id.
here=\$(dirname "\$(readlink -f "\$0")")
u=\${here%/*}/root/usr
l=\$u/lib/x86_64-linux-gnu
export GCONV_PATH="\$l/gconv"$3
exec "\$l/ld-linux-x86-64.so.2" --library-path "\$l:\$l/blas:\$l/lapack:\$l/pulseaudio:\$u/lib" \\
  --argv0 "\$here/$2" "\$u/bin/$2" "\$@"
END
  chmod 755 "$1"
}
b=$dest/blender-$bv
mkdir -p "$b/resources/python" "$dest/prusa-slicer-$pv"
for d in "$root"/usr/share/blender/*/; do
  ln -s "../../root/usr/share/blender/$(basename "$d")" "$b/resources/"
done
ln -s ../../../root/usr/lib "$b/resources/python/lib"
launcher "$b/blender" blender '
export BLENDER_SYSTEM_RESOURCES="$here/resources"
export LIBGL_DRIVERS_PATH="$l/dri" GBM_BACKENDS_PATH="$l/gbm"
export __EGL_VENDOR_LIBRARY_DIRS="$u/share/glvnd/egl_vendor.d"'
launcher "$dest/prusa-slicer-$pv/prusa-slicer" prusa-slicer ''

rm -rf "$work"
echo "$suite" >"$dest/.ready"
finish
