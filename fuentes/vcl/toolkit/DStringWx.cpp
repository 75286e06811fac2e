#include <wx/string.h>

#include "base/DString.h"
#include "base/TCodePageHelper.h"

// Texts to and from those of the toolkit.

namespace {

constexpr int kUtf8 = 65001;

// Marked as UTF-8 only where the program's own page is another.
DString FromWx(const wxString& w) {
    const wxScopedCharBuffer bytes = w.utf8_str();
    return DString(bytes.data(), static_cast<int>(bytes.length()),
                   DUString::default_codepage == kUtf8 ? 0 : kUtf8);
}

}  // namespace

DString::DString(const wxString& w) : DString(FromWx(w)) {}

DString& DString::operator=(const wxString& w) { return *this = FromWx(w); }

DString& DString::operator<<(const wxString& w) { return *this << FromWx(w); }

DString::operator wxString() const {
    const std::string_view t = View();
    if (TCodePageHelper::ReadingPage(t, GetCodepage()) == kUtf8) {
        const wxString w = wxString::FromUTF8(t.data(), t.size());
        if (!w.empty() || t.empty()) return w;  // empty: the bytes are not all valid
    }
    const std::string s = TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, GetCodepage()), kUtf8);
    return wxString::FromUTF8(s.data(), s.size());
}
