"""Which sources can be compiled together: together.py SOURCES APART

Prints the name of each group and its sources, as seen from SOURCES. APART lists those that must stay alone.
Files are formatted, so whatever begins at the left margin is a declaration or a namespace.
"""
import re
import sys
from collections import defaultdict
from functools import cache
from pathlib import Path

MOST = 16  # in a group, since a build ends with its last one
WORD = r"([A-Za-z_]\w*)"
TYPE = re.compile(rf"(?:struct|class|enum class|enum|union) {WORD}")
FUNCTION = re.compile(rf"(?:[^={{(]*[ *&])?{WORD}\(")
ELSEWHERE = re.compile(r"template|extern |static_assert|[^={(]*::~?\w+\(")  # members were declared with their type
WITH_VALUE = re.compile(rf"{WORD}(?:\[.*?\])*(?: = |{{)")
WITHOUT = re.compile(rf"{WORD}(?:\[.*?\])*(?:;|, )")


class File:
    """What a file declares, each name as (name, namespace). `hidden` are those that no other file sees."""

    def __init__(self, path):
        self.names, self.hidden, self.includes, self.directives = {}, {}, [], []
        spaces = []
        text = re.sub(r"^namespace .* {\n.*\n}\n", "", path.read_text(), flags=re.M)  # of a single line, without a comment
        self.words = set(re.findall(r"\w+", text))
        text = re.sub(r"^\[\[.*?\]\] ", "", text, flags=re.M)  # attributes
        for line in text.replace(",\n    ", ", ").splitlines():
            space, unnamed = "::".join(filter(None, spaces)), "" in spaces
            if include := re.match(r'#include "(.*)"', line):
                self.includes.append(include[1])
            elif opened := re.match(r"namespace ([\w:]*) ?{", line):
                spaces.append(opened[1])
                self.space = "::".join(filter(None, spaces))
            elif line.startswith("}  // namespace"):
                spaces.pop()
            elif re.match(r"using (enum|namespace) ", line):
                self.directives.append(line)
            elif re.match(r"[A-Za-z_]", line):
                for name, other in names_of(line).items():
                    self.names[name, space] = other
                    if unnamed or other:
                        self.hidden[name, space] = other


def names_of(line):
    """The names that a line declares. One for something else comes with that, since neighbours may repeat it."""
    if line.startswith(("using ", "namespace ")):
        name, equals, other = line.rstrip(";").partition(" ")[2].partition(" = ")
        return {name: other} if equals else {other.rpartition("::")[2]: other for other in name.split(", ")}
    if ELSEWHERE.match(line):
        return {}
    if found := TYPE.match(line) or FUNCTION.match(line):
        return {found[1]: None}
    return dict.fromkeys(WITH_VALUE.findall(line) or WITHOUT.findall(line))


def around(space):
    while space := space.rpartition("::")[0]:
        yield space


class Group:
    def __init__(self):
        self.sources, self.headers, self.names, self.hidden, self.strangers = [], set(), defaultdict(set), {}, set()

    def add(self, source, file, headers, strangers):
        self.sources.append(source)
        self.headers |= headers
        self.hidden |= file.hidden
        self.strangers |= strangers
        for (name, _), line in file.names.items():
            self.names[name].add(line)


def main(root, apart):
    root = Path(root)
    apart = set(Path(apart).read_text().splitlines()) if Path(apart).exists() else set()
    files = {str(path.relative_to(root)): File(path) for path in root.rglob("*") if path.suffix in (".h", ".cpp")}
    givers = defaultdict(set)  # the headers that give a name
    for path, file in files.items():
        if path.endswith(".h"):
            for name in file.names:
                givers[name].add(path)

    bringers = {path for path, file in files.items() if path.endswith(".h") and file.directives}

    @cache
    def headers_of(path):
        found, left = set(), [path]
        while left:
            for include in files[left.pop()].includes:
                if include in files and include not in found:
                    found.add(include)
                    left.append(include)
        return found

    def hides(hidden, headers):  # a name that these headers give to the same namespace or to one around it
        for name, space in hidden:
            while space:
                if givers.get((name, space), set()) & headers:
                    return True
                space = space.rpartition("::")[0]
        return False

    @cache
    def names_in(space):  # as a directive calls it
        return {name for name, other in givers if f"::{other}".endswith(f"::{space}")}

    def hidden_by(headers, file):  # a name that a directive brings
        spaces = (line.removeprefix("using namespace ").rstrip(";") for line in file.directives)
        return any(hides(((name, file.space) for name in names_in(space)), headers) for space in spaces)

    inner = defaultdict(set)  # the namespaces that have a name which one around them has, too
    for name, space in givers:
        if any((name, outer) in givers for outer in around(space)):
            inner[name].add(space)

    def strangers_of(file, headers):  # they would come before what the file means by the same name
        return {
            (name, space)
            for name in file.words & inner.keys()
            for space in inner[name] & {file.space, *around(file.space)}
            if not givers[name, space] & headers and hides([(name, space)], headers)
        }

    def fits(group, file, headers, strangers):
        if len(group.sources) == MOST or hides(file.hidden, group.headers) or hides(group.hidden, headers):
            return False
        known = group.headers | headers
        if any(givers[stranger] & known for stranger in group.strangers | strangers):
            return False
        if any(hidden_by(known, bringer) for bringer in (file, *(files[path] for path in known & bringers))):
            return False
        for (name, _), line in file.hidden.items():
            if group.names.get(name, {line}) != {line} or (line is None and name in group.names):
                return False
        hidden = {name: line for (name, _), line in group.hidden.items()}
        return all(name not in hidden or (line and line == hidden[name]) for (name, _), line in file.names.items())

    groups = defaultdict(list)
    for path in sorted(path for path in files if path.endswith(".cpp") and str(root / path) not in apart):
        file, headers = files[path], headers_of(path)
        strangers = strangers_of(file, headers)
        among = groups[path.split("/")[0], *file.directives]
        group = next((group for group in among if fits(group, file, headers, strangers)), None)
        if not group:
            among.append(group := Group())
        group.add(path, file, headers, strangers)
    together = [group.sources for among in groups.values() for group in among if len(group.sources) > 1]
    for number, sources in enumerate(together):
        print(f"group_{number}", *sources)


if __name__ == "__main__":
    main(*sys.argv[1:])
