// Property lists, as the published format has them: <plist><dict><key/><string/>...</dict></plist>.
#include "base/PropertyList.h"

#include <glib.h>

#include <memory>
#include <string>
#include <string_view>

#include "base/System.h"

namespace {

// One entry of the dictionary. The type is its element's name, such as string or integer, and
// stays empty until that element opens.
struct Value {
    std::string key, type, text;
};

struct List {
    std::vector<Value> values;
    bool plain = true;  // nothing in it would be lost by writing it again
    int depth = 0;
    bool dictionary = false;

    // The first of equal keys wins. The pointer is good until the list of values grows.
    Value* Find(std::string_view key) {
        for (Value& value : values)
            if (value.key == key) return &value;
        return nullptr;
    }
};

// The nesting while an element is open: plist is 1, dict 2, and the keys and values in it 3.
enum Depth { kRoot = 1, kDictionary, kEntry };

void Opens(GMarkupParseContext*, const char* name, const char**, const char**, void* data, GError**) {
    List& list = *static_cast<List*>(data);
    const std::string_view element = name;
    list.depth++;
    if (list.depth == kDictionary) {
        list.dictionary = element == "dict";
    } else if (list.depth == kEntry && list.dictionary) {
        // A key opens a new entry, and the next element of another name gives that entry its type.
        // A value before the first key is ignored.
        if (element == "key")
            list.values.push_back({});
        else if (!list.values.empty())
            list.values.back().type = element;
    } else if (list.depth > kEntry) {
        // Elements inside a value aren't kept, so a list that has them can be read but must not be
        // written back.
        list.plain = false;
    }
}

void Closes(GMarkupParseContext*, const char*, void* data, GError**) { static_cast<List*>(data)->depth--; }

// The parser may deliver one text in several pieces, so they are appended. An entry without a type
// is still reading its key. White space between elements arrives at a lesser depth and is skipped.
void Reads(GMarkupParseContext*, const char* text, gsize length, void* data, GError**) {
    List& list = *static_cast<List*>(data);
    if (list.depth != kEntry || list.values.empty()) return;
    Value& value = list.values.back();
    (value.type.empty() ? value.key : value.text).append(text, length);
}

bool Read(const char* file, List& list) {
    char* bytes = nullptr;
    gsize length = 0;
    if (!g_file_get_contents(file, &bytes, &length, nullptr)) return false;
    const std::unique_ptr<char, decltype(&g_free)> owner(bytes, g_free);
    // The callbacks stand in GLib's order: start, end and text; the last two, for other content
    // and for errors, aren't needed.
    constexpr GMarkupParser kParser{Opens, Closes, Reads, nullptr, nullptr};
    const std::unique_ptr<GMarkupParseContext, decltype(&g_markup_parse_context_free)> context(
        g_markup_parse_context_new(&kParser, G_MARKUP_TREAT_CDATA_AS_TEXT, &list, nullptr),
        g_markup_parse_context_free);
    // The second call finds a document that stops before its elements are closed.
    return g_markup_parse_context_parse(context.get(), bytes, gssize(length), nullptr) &&
           g_markup_parse_context_end_parse(context.get(), nullptr) && list.dictionary;
}

// Turns A&B into A&amp;B, so that no text can break the markup.
std::string Escaped(const std::string& text) {
    const std::unique_ptr<char, decltype(&g_free)> escaped(
        g_markup_escape_text(text.data(), gssize(text.size())), g_free);
    return escaped.get();
}

bool Write(const char* file, const List& list) {
    std::string out =
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
        "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
        "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">\n"
        "<plist version=\"1.0\">\n<dict>\n";
    for (const Value& value : list.values)
        out += "\t<key>" + Escaped(value.key) + "</key>\n\t<" + value.type + ">" + Escaped(value.text) +
               "</" + value.type + ">\n";
    out += "</dict>\n</plist>\n";
    constexpr int kOwnerOnly = 0600;
    // The content goes to a temporary file that then takes the name, so a reader finds the old
    // list or the new one, not a part.
    return g_file_set_contents_full(file, out.data(), gssize(out.size()), G_FILE_SET_CONTENTS_CONSISTENT,
                                    kOwnerOnly, nullptr);
}

}  // namespace

bool Apple_GetApppList_Path(const char* application, TStringNomFitx& folder, TStringNomFitx& file) {
    folder = TStringNomFitx(GetSystemFolders(application).appdata);
    file = folder;
    file << "/VarnoGPSDownloader-CustomInfo.plist";
    return folder.strlen() > 0;
}

// False means that the list couldn't be read. A missing key gives true and an empty value.
bool Apple_GetValuepList(const TStringNomFitx& file, const char* key, DString& value) {
    value = "";
    List list;
    if (!Read(file.c_str(), list)) return false;
    if (const Value* found = list.Find(key)) value = found->text.c_str();
    return true;
}

// Rewrites the whole file, which must already exist, as Apple_InitFTPpList provides. A known key
// keeps its place but becomes a string, whatever its type was.
bool Apple_SetValuepList(const TStringNomFitx& file, const char* key, const DString& value) {
    List list;
    if (!Read(file.c_str(), list) || !list.plain) return false;
    if (Value* known = list.Find(key))
        *known = {key, "string", value.c_str()};
    else
        list.values.push_back({key, "string", value.c_str()});
    return Write(file.c_str(), list);
}

bool Apple_InitFTPpList(const char* application,
                        const std::vector<std::pair<const char*, const char*>>& values) {
    TStringNomFitx folder, file;
    if (!Apple_GetApppList_Path(application, folder, file)) return false;
    // An existing list stays as it is, so the given values count just for the first creation.
    if (g_file_test(file.c_str(), G_FILE_TEST_EXISTS)) return true;
    List list;
    for (const auto& [key, value] : values) list.values.push_back({key, "string", value});
    constexpr int kOwnerOnly = 0700;
    return g_mkdir_with_parents(folder.c_str(), kOwnerOnly) == 0 && Write(file.c_str(), list);
}
