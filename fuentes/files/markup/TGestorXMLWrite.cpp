#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/codecs/UTF8.h"
#include "files/markup/HtmlText.h"
#include "files/markup/TGestorXML.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

constexpr std::string_view kHeader = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\r\n";

// Builds XML text and hands it on in large blocks.
class XmlWriter {
public:
    explicit XmlWriter(TFicheroZKV* file) : file_(file) {}

    std::string text;

    void Item(const TItemXML& item, int level) { Elemento(item, level, true); }

    bool FlushOut() {
        if (file_ && !text.empty()) {
            fine_ = file_->PonTokenBin(text.data(), static_cast<long long>(text.size())) && fine_;
            text.clear();
        }
        return fine_;
    }

private:
    static bool IsAttribute(const TItemXML& item) { return item.IsAttribute && item.Numero() == 0; }

    // On a line of its own, unless it stands among text, where a blank more would change what is said.
    void Elemento(const TItemXML& item, int level, bool line) {
        if (line) text.append(2 * level, ' ');
        text += '<';
        Nombre(item.Nombre);
        bool hasChildren = false, withText = item.Value.strlen() > 0;
        attributes_.clear();
        for (int i = 0; i < item.Numero(); ++i) {
            const TItemXML& child = item[i];
            if (!IsAttribute(child)) {
                hasChildren = true;
                withText |= IsText(child);
                continue;
            }
            const size_t start = text.size();
            text += ' ';
            Nombre(child.Nombre);
            if (RepeatedChar(std::string_view(text).substr(start))) {
                text.resize(start);
                continue;
            }
            text += "=\"";
            Value(child.Value, true);
            text += '"';
        }
        if (hasChildren || withText) {
            text += '>';
            if (hasChildren && !withText) text += "\r\n";
            for (int i = 0; hasChildren && i < item.Numero(); ++i) {
                const TItemXML& child = item[i];
                if (IsText(child))
                    Value(child.Value, false);
                else if (!IsAttribute(child))
                    Elemento(child, level + 1, !withText);
            }
            Value(item.Value, false);
            if (hasChildren && !withText) text.append(2 * level, ' ');
            text += "</";
            Nombre(item.Nombre);
            text += '>';
        } else {
            text += "/>";
        }
        if (line) text += "\r\n";
        if (text.size() >= 1 << 16) FlushOut();
    }

    static bool IsText(const TItemXML& item) { return !item.IsAttribute && item.Nombre.strlen() == 0; }

    // No tag may have an attribute twice: the first one stays.
    bool RepeatedChar(std::string_view name) {
        if (std::find(attributes_.begin(), attributes_.end(), name) != attributes_.end()) return true;
        attributes_.emplace_back(name);
        return false;
    }

    // Valid until the next call.
    std::string_view InUtf8(const DString& original) {
        const std::string_view t(original.c_str(), original.strlen());
        const int cp = original.GetCodepage();
        if (cp == 65001 && UTF8::ValidPart(t) == t.size()) return t;
        return converted_ =
                   TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, cp == 65001 ? 1 : cp), 65001);
    }

    // What no name may hold, or begin with, would make the whole document unreadable.
    void Nombre(const DString& name) {
        const auto follow = [](char c) { return (c >= '0' && c <= '9') || c == '-' || c == '.'; };
        const auto letter = [](char c) {
            return c & 0x80 || c == ':' || ((c | 32) >= 'a' && (c | 32) <= 'z');
        };
        const std::string_view t = InUtf8(name);
        if (t.empty() || follow(t[0])) text += '_';
        for (const char c : t) text += letter(c) || follow(c) ? c : '_';
    }

    void Value(const DString& value, bool attribute) {
        const std::string_view t = InUtf8(value);
        size_t done = 0;
        for (size_t i = 0; i < t.size(); ++i) {
            const unsigned char c = t[i];
            if (c == 0xEF && (t.substr(i, 3) == "\xEF\xBF\xBE" || t.substr(i, 3) == "\xEF\xBF\xBF")) {
                text.append(t, done, i - done);  // U+FFFE and U+FFFF are no letters in XML
                done = i + 3;
            }
            if (c > '>') continue;
            const char* instead = nullptr;
            switch (c) {
                case '&':
                    instead = "&amp;";
                    break;
                case '<':
                    instead = "&lt;";
                    break;
                case '>':
                    instead = "&gt;";
                    break;
                case '"':
                    instead = attribute ? "&quot;" : nullptr;
                    break;
                case '\r':
                    instead = "&#13;";
                    break;
                case '\n':
                    instead = attribute ? "&#10;" : nullptr;
                    break;
                case '\t':
                    instead = attribute ? "&#9;" : nullptr;
                    break;
                default:
                    instead = c < ' ' ? "" : nullptr;  // XML has no way to say them
            }
            if (!instead) continue;
            text.append(t, done, i - done);
            text += instead;
            done = i + 1;
        }
        text.append(t, done);
    }

    TFicheroZKV* file_;
    std::string converted_;
    std::vector<std::string> attributes_;  // of the tag being written
    bool fine_ = true;
};

void Write(TFicheroZKV& file, const TItemXML& root, bool header) {
    XmlWriter writer(&file);
    if (header) writer.text = kHeader;
    writer.Item(root, 0);
    writer.FlushOut();
}

}  // namespace

bool TGestorXML::Guarda(const TStringNomFitx& name, const TItemXML& root, DString& error,
                        TMonitorProc* monitor) {
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom, &error,
                   monitor))
        return false;
    Write(file, root, true);
    const bool cancelled = TMonitorProc::HayStop(monitor);
    if (cancelled) error << "Operation canceled";
    return file.CierraEx(!cancelled, &error) && !cancelled;
}

bool TGestorXML::Guarda(TFicheroZKV& file, const TItemXML& root, DString&, TMonitorProc*) {
    Write(file, root, Header);
    return true;
}

bool TGestorXML::Guarda_aStr(DString& text, const TItemXML& root, DString&) {
    XmlWriter writer(nullptr);
    if (Header) writer.text = kHeader;
    writer.Item(root, 0);
    text = DString(writer.text.c_str(), static_cast<int>(writer.text.size()), 65001);
    return true;
}

bool TGestorXML::GuardaItem(TFicheroZKV& file, const TItemXML& item, int level) {
    XmlWriter writer(&file);
    writer.Item(item, level);
    return writer.FlushOut();
}

void Remove_HTML_Tags_Str(DString& text) { text = TextOfHtml(text); }

void Remove_HTML_Tags(TItemXML& item) {
    Remove_HTML_Tags_Str(item.Value);
    for (int i = 0; i < item.Numero(); ++i) Remove_HTML_Tags(item[i]);
}
