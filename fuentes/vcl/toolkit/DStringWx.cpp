#include <wx/string.h>

#include "base/DString.h"
#include "base/TCodePageHelper.h"

// Texts to and from those of the toolkit.

namespace {

constexpr int utf8 = 65001;

// Marked as UTF-8 only where the program's own page is another.
DString De_Wx(const wxString& w) {
    const wxScopedCharBuffer bytes = w.utf8_str();
    return DString(bytes.data(), static_cast<int>(bytes.length()),
                   DUString::default_codepage == utf8 ? 0 : utf8);
}

}  // namespace

DString::DString(const wxString& w) : DString(De_Wx(w)) {}

DString& DString::operator=(const wxString& w) { return *this = De_Wx(w); }

DString& DString::operator<<(const wxString& w) { return *this << De_Wx(w); }

DString::operator wxString() const {
    const std::string_view t = Vista();
    if (TCodePageHelper::Pagina_Lectura(t, GetCodepage()) == utf8) {
        const wxString w = wxString::FromUTF8(t.data(), t.size());
        if (!w.empty() || t.empty()) return w;  // empty: the bytes are not all valid
    }
    const std::string s = TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(t, GetCodepage()), utf8);
    return wxString::FromUTF8(s.data(), s.size());
}
