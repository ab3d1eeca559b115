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
TEST_PACKAGES=(libgtest-dev)

build_editor() {
  mkdir -p build
  echo "Building the editor …"
  cmake --preset release >build/run.log 2>&1 && cmake --build build/release -j"$(nproc)" >>build/run.log 2>&1 || {
    tail -n 30 build/run.log >&2
    return 1
  }
}
