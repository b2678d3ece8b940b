#!/bin/sh
# header.sh HEADER LIBRARY: the public header is C99, and the library exports exactly the functions that it declares.
set -eu
cc=${CC:-cc}
names=$(mktemp -d)
trap 'rm -rf "$names"' EXIT

$cc -std=c99 -pedantic-errors -Wall -Wextra -Werror -fsyntax-only -x c - <<END
#include "$1"
END
$cc -E -P "$1" | tr '\n' ' ' | grep -o 'vmkm[A-Za-z0-9_]* *(' | tr -d ' (' | sort >"$names/declared"
nm -D --defined-only "$2" | awk '{print $NF}' | sort >"$names/exported"

if ! diff "$names/declared" "$names/exported" >"$names/difference"; then
    sed -n 's/^</not exported:/p; s/^>/not declared:/p' "$names/difference"
    exit 1
fi
echo "$(wc -l <"$names/exported") functions"
