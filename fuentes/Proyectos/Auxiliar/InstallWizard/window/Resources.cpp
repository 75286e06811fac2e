/*
 * Serves pictures and translated texts from a table built into the program, looked up by file
 * name. SelectLanguage replaces the function behind Catalog and sets the flag that Shown reads, so
 * it has to run before any text is fetched or shown.
 */
#include "window/Resources.h"

#include <wx/mstream.h>
#include <wx/translation.h>

#include "install/Texts.h"

namespace downloader {

namespace {

struct Resource {
    std::string_view name, bytes;
};

constexpr Resource kResources[] = {
#include "packing/DownloaderResources.inc"
};

bool rightToLeft = false;

std::string_view Find(const std::string& name) {
    const auto* found = std::ranges::find(kResources, name, &Resource::name);
    return found == std::end(kResources) ? std::string_view() : found->bytes;
}

wxBitmap ReadPicture(const std::string& name) {
    const std::string_view bytes = Find(name);
    wxMemoryInputStream stream(bytes.data(), bytes.size());
    return wxBitmap(wxImage(stream, wxBITMAP_TYPE_PNG));
}

}  // namespace

wxBitmapBundle Picture(const char* name) {
    return wxBitmapBundle::FromBitmaps(ReadPicture(std::string(name) + ".png"),
                                       ReadPicture(std::string(name) + "@2x.png"));
}

bool SelectLanguage(const DString& code) {
    std::string_view bytes = Find(std::string(code.View()) + ".mo");
    if (bytes.empty()) bytes = Find("en.mo");
    // Kept until the end: the toolkit's library doesn't hand out its destructor.
    const wxMsgCatalog* const catalog = wxMsgCatalog::CreateFromData(
        wxScopedCharBuffer::CreateNonOwned(bytes.data(), bytes.size()), "messages");
    // A key without a translation comes back as its own text, and so do all keys if no catalog
    // could be made.
    Catalog = [catalog](const char* key) {
        const wxString* text = catalog ? catalog->GetString(wxString::FromAscii(key)) : nullptr;
        return text ? DString(*text) : DString(key);
    };
    return rightToLeft = code == "he";
}

wxString Shown(const DString& text) {
    wxString shown = wxString::FromUTF8(text.c_str());
    if (!rightToLeft) return shown;
    // else a line that begins with a Latin name would go the other way
    const wxString mark = wxUniChar(0x200F);
    // "a\nb" becomes mark, a, line break, mark, b: the first line gets its mark from the return
    // below.
    shown.Replace("\n", "\n" + mark);
    return mark + shown;
}

}  // namespace downloader
