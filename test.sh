#!/usr/bin/env bash
# Installs what is missing, builds, and runs all tests: as they are, then for a user who writes 1,5 for 1.5.
set -euo pipefail
cd "$(dirname "$0")"
. tools/prepare.sh
need locales
build all

# The German locale is compiled into the build folder, so nothing of the system changes.
export LOCPATH=$PWD/build/locales
if [ ! -d "$LOCPATH/de_DE.UTF-8" ]; then
    mkdir -p "$LOCPATH"
    localedef -i de_DE -f UTF-8 "$LOCPATH/de_DE.UTF-8"
fi
[ "$(LC_ALL=de_DE.UTF-8 locale decimal_point)" = , ] || { say "The locale with a decimal comma does not work."; exit 1; }

export QT_QPA_PLATFORM=offscreen CTEST_PARALLEL_LEVEL=${CTEST_PARALLEL_LEVEL-$(nproc)}
for language in C de_DE; do
    export LC_ALL=$language.UTF-8
    if [ -t 1 ]; then
        ctest --preset release --progress
    else
        ctest --preset release | grep -vE '^ +Start |   Passed  '    # a log shows what failed
    fi
done
