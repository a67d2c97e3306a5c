# Read by the commands at the root: installs what a machine lacks, configures and builds.

Packages=(g++ cmake ninja-build ccache lld pkg-config libgtest-dev libgmock-dev libbenchmark-dev
  libjavascriptcoregtk-4.1-dev libexpat1-dev libpcre2-dev libxml2-dev libxslt1-dev nettle-dev
  libsqlite3-dev libzip-dev libyaml-dev libjansson-dev libcurl4-openssl-dev libssl-dev libpam0g-dev
  python3-dev libmono-2.0-dev mono-mcs locales)

# Else a header in which only a comment changed gets the old precompiled header, which does not fit.
export CCACHE_DEPEND=1

install_packages() {
  local installed  # dpkg-query fails when it knows nothing of a package
  installed=$(dpkg-query -W -f '${db:Status-Status}\n' "${Packages[@]}" 2>/dev/null | grep -c '^installed$') || true
  [ "$installed" -lt ${#Packages[@]} ] || return 0
  local as_root=()
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get install -y -qq --no-install-recommends "${Packages[@]}" >/dev/null
}

# configure PRESET
configure() {
  install_packages
  [ -f "Build/$1/build.ninja" ] && return
  echo "Building for the first time, which takes some minutes" >&2
  cmake --preset "$1" >/dev/null
}

# build PRESET TARGET...
build() {
  configure "$1"
  ninja -C "Build/$1" --quiet "${@:2}" 2>&1 | { grep -vE '^--|^ninja: no work to do' || true; }
}
