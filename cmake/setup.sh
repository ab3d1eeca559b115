# setup.sh: what the scripts share: installing packages and building the editor.

# Installs the missing ones of those named. Debian 12; with sudo when not root.
install_packages() {
  local missing=()
  for package in "$@"; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'install ok installed' || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return 0
  local as_root=()
  [ "$(id -u)" -eq 0 ] || as_root=(sudo)
  echo "Installing ${missing[*]} …"
  "${as_root[@]}" apt-get update -qq &&
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null || {
    echo "Could not install: ${missing[*]}" >&2
    return 1
  }
}
BUILD_PACKAGES=(g++ cmake make qt6-base-dev libgl-dev fonts-wqy-microhei)
TEST_PACKAGES=(libgtest-dev mold)

build_editor() {
  mkdir -p build
  if [ -x build/release/kdx ]; then
    echo "Building the editor …"
  else
    echo "Building the editor for the first time, which takes some minutes …"
  fi
  cmake --preset release >build/run.log 2>&1 && build_and_count build/release build/run.log || {
    tail -n 30 build/run.log >&2
    return 1
  }
}

# Builds a folder, with all messages in a log, and shows how far it has come.
build_and_count() {
  cmake --build "$1" -j"$(nproc)" 2>&1 | tee -a "$2" | while read -r line; do
    [[ $line =~ ^\[\ *([0-9]+)%\] ]] && printf '\r%3d %%' "${BASH_REMATCH[1]}"
  done
  local result=${PIPESTATUS[0]}
  printf '\r      \r'
  return "$result"
}
