# What run.sh and test.sh have in common. Both are quick the second time: nothing is installed or built twice.

say() { printf '%s\n' "$*" >&2; }

# quietly <command...>: shows what it printed only when it fails.
quietly() {
    local output
    output=$("$@" 2>&1) || { say "$output"; return 1; }
}

# need <package...>: installs those that are missing (Debian, Ubuntu); asks for rights only then.
need() {
    command -v dpkg-query >/dev/null || return 0    # other systems: CMake says what it does not find
    local missing=()
    for package in "$@"; do
        [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
    [ ${#missing[@]} = 0 ] && return
    say "Installing ${missing[*]} ..."
    local rights=()
    [ "$(id -u)" = 0 ] || rights=(sudo)
    if [ ${#rights[@]} = 1 ] && ! command -v sudo >/dev/null; then
        say "Please let an administrator run: apt-get install ${missing[*]}"
        exit 1
    fi
    quietly "${rights[@]}" apt-get -q update || true    # a broken source of other software does not matter
    quietly "${rights[@]}" env DEBIAN_FRONTEND=noninteractive apt-get -qy -o DPkg::Lock::Timeout=600 \
        install --no-install-recommends "${missing[@]}"
}

# build <target>...: the optimised program, tests or all, in build/release, on all cores.
build() {
    need g++ cmake ninja-build mold qt6-base-dev libeigen3-dev libgtest-dev libgmock-dev libbenchmark-dev
    if command -v ccache >/dev/null; then
        export CMAKE_CXX_COMPILER_LAUNCHER=${CMAKE_CXX_COMPILER_LAUNCHER-ccache}
        export CCACHE_SLOPPINESS=${CCACHE_SLOPPINESS-pch_defines,time_macros,include_file_mtime,include_file_ctime}
    fi
    [ -f build/release/build.ninja ] || quietly cmake --preset release
    cmake --build --preset release --target "$@" >&2
}
