#pragma once
#include <string>
#include <string_view>

// Keys as command sets hold them: the low byte is the key (a capital letter, a digit, F1 to
// F24, or one of the names below), the bits above are the keys held with it. As text: "Ctrl+Shift+F5".
namespace keycode {

enum : int { Shift = 0x2000, Ctrl = 0x4000, Alt = 0x8000 };

enum : int {
    Back = 8,
    Tab = 9,
    Return = 13,
    Escape = 27,
    Space = 32,
    PageUp = 33,
    PageDown = 34,
    End = 35,
    Home = 36,
    Left = 37,
    Up = 38,
    Right = 39,
    Down = 40,
    Insert = 45,
    Delete = 46,
    NumTimes = 106,
    NumPlus = 107,
    NumMinus = 109,
    NumDivide = 111,
    F1 = 112,
    F2,
    F3,
    F4,
    F5,
    F6,
    F7,
    F8,
    F9,
    F10,
    F11,
    F12,
    F24 = 135,
    Plus = 187,
    Comma = 188,
    Minus = 189,
    Period = 190,
    App1 = 193,
    App2,
    App3,
    App4,
    App5,
    App6,
    KeyMask = 0xFF,
};

// Text fields use it themselves, or it means something else in each panel: the window only takes it where the
// focus lets it, and no menu is its shortcut.
inline bool BelongsToFocus(int key) {
    const int k = key & KeyMask;
    if (!(key & (Ctrl | Alt))) return k < F1 || k > F24;
    return key & Ctrl && (k < '0' || std::string_view("ACVXYZ").find(char(k)) != std::string_view::npos);
}

struct Nombre {
    std::string_view texto;
    int key;
};
inline constexpr Nombre kNames[] = {
    {"Back", Back},     {"Tab", Tab},           {"Return", Return}, {"Escape", Escape},  {"Space", Space},
    {"PageUp", PageUp}, {"PageDown", PageDown}, {"End", End},       {"Home", Home},      {"Left", Left},
    {"Up", Up},         {"Right", Right},       {"Down", Down},     {"Insert", Insert},  {"Delete", Delete},
    {"Num*", NumTimes}, {"Num+", NumPlus},      {"Num-", NumMinus}, {"Num/", NumDivide}, {"Plus", Plus},
    {"Comma", Comma},   {"Minus", Minus},       {"Period", Period}, {"VK_APP1", App1},   {"VK_APP2", App2},
    {"VK_APP3", App3},  {"VK_APP4", App4},      {"VK_APP5", App5},  {"VK_APP6", App6}};

inline int Lee(std::string_view t) {  // 0: no key
    int bits = 0;
    for (const auto& [text, bit] : {Nombre{"Shift+", Shift}, Nombre{"Ctrl+", Ctrl}, Nombre{"Alt+", Alt},
                                    Nombre{"Shift+", Shift}, Nombre{"Ctrl+", Ctrl}})
        if (t.starts_with(text)) bits |= bit, t.remove_prefix(text.size());
    for (const Nombre& n : kNames)
        if (n.texto == t) return bits | n.key;
    if (t.size() == 1 && ((t[0] >= 'A' && t[0] <= 'Z') || (t[0] >= '0' && t[0] <= '9'))) return bits | t[0];
    if (t.size() < 2 || t.size() > 3 || t[0] != 'F') return 0;
    int n = 0;
    for (const char c : t.substr(1)) n = c >= '0' && c <= '9' ? n * 10 + c - '0' : 99;
    return n >= 1 && n <= 24 ? bits | (F1 + n - 1) : 0;
}

inline std::string Texto(int key) {  // "" for a key without a name
    const int k = key & KeyMask;
    std::string t;
    for (const Nombre& n : kNames)
        if (n.key == k) t = n.texto;
    if ((k >= 'A' && k <= 'Z') || (k >= '0' && k <= '9')) t = static_cast<char>(k);
    if (k >= F1 && k <= F24) t = "F" + std::to_string(k - F1 + 1);
    if (t.empty()) return t;
    return std::string(key & Ctrl ? "Ctrl+" : "") + (key & Alt ? "Alt+" : "") +
           (key & Shift ? "Shift+" : "") + t;
}

inline std::string MenuText(int key) {  // as the toolkit wants it behind a menu's text; may be ""
    std::string t = Texto(key);
    for (const auto& [ours, itsOwn] :
         {std::pair{"Plus", "+"}, {"Minus", "-"}, {"Comma", ","}, {"Period", "."}})
        if (t.ends_with(ours)) t.replace(t.size() - std::string_view(ours).size(), t.npos, itsOwn);
    return t.find("Num") == t.npos && t.find("VK_") == t.npos ? t : "";
}

}  // namespace keycode
