#pragma once
#include <list>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

// The text of an ini file: lines `[Section]` and `key=value`.
//
// Names are exact, a value goes to the line's end. The first of two equal keys counts, or the last one where
// people add lines by hand. All other lines, and the order, stay as they are. Texts are UTF-8; lines that
// aren't are read in the 8-bit page. A line end inside a value is kept as U+2028 and comes back as CR LF.
class IniText {
public:
    enum Doubled { FIRST_Counts, LAST_Counts };
    explicit IniText(std::string_view text = {}, Doubled doubled = FIRST_Counts);

    // The value, until the next change of it; null without that key. `gap` is room for one with line ends.
    const char* Lee(std::string_view section, std::string_view key, std::string& gap) const;
    // False: it said so already, or the names can't stand in such a file.
    bool Set(std::string_view section, std::string_view key, std::string_view value);
    // The keys of a section whose names begin so count as changed. False: there are none.
    bool MarkChanged(std::string_view section, std::string_view beginning);
    std::string Texto() const;

    // Since the last write, by section and key; `whole`: all of the text is to replace the file.
    struct Changes {
        std::map<std::pair<std::string, std::string>, std::string> values;
        bool whole = false;
    } changes;

private:
    struct Key {
        std::string_view section, clave;
        bool operator==(const Key&) const = default;
    };
    struct Line {
        std::string texto;
        const std::string* section = nullptr;  // null: no `key=value`, or one that doesn't count
        size_t keyLength = 0;
        operator Key() const { return {*section, std::string_view(texto).substr(0, keyLength)}; }
    };
    struct Hash {
        using is_transparent = void;
        size_t operator()(const Key& c) const;
        size_t operator()(const Line* l) const { return (*this)(Key(*l)); }
    };
    struct Equals {
        using is_transparent = void;
        bool operator()(const Line* a, const Line* b) const { return Key(*a) == Key(*b); }
        bool operator()(const Key& a, const Line* b) const { return a == Key(*b); }
        bool operator()(const Line* a, const Key& b) const { return Key(*a) == b; }
    };
    using Lineas = std::list<Line>;

    Lineas lines_;
    std::unordered_set<Line*, Hash, Equals> keys_;
    std::unordered_map<std::string, Lineas::iterator> sections_;  // the last line that says something
};
