#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/codecs/UTF8.h"
#include "files/markup/TGestorXML.h"

#include <algorithm>
#include <cctype>
#include <string>
#include <string_view>

namespace {

constexpr std::string_view kHeader = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\r\n";

// Builds XML text and hands it on in large blocks.
class XmlWriter {
public:
    explicit XmlWriter(TFicheroZKV* fichero) : file_(fichero) {}

    std::string texto;

    void Item(const TItemXML& item, int nivel) { Elemento(item, nivel, true); }

    bool FlushOut() {
        if (file_ && !texto.empty()) {
            fine_ = file_->PonTokenBin(texto.data(), static_cast<long long>(texto.size())) && fine_;
            texto.clear();
        }
        return fine_;
    }

private:
    static bool IsAttribute(const TItemXML& item) { return item.IsAttribute && item.Numero() == 0; }

    // On a line of its own, unless it stands among text, where a blank more would change what is said.
    void Elemento(const TItemXML& item, int nivel, bool linea) {
        if (linea) texto.append(2 * nivel, ' ');
        texto += '<';
        Nombre(item.Nombre);
        bool hasChildren = false, withText = item.Value.strlen() > 0;
        attributes_.clear();
        for (int i = 0; i < item.Numero(); ++i) {
            const TItemXML& hijo = item[i];
            if (!IsAttribute(hijo)) {
                hasChildren = true;
                withText |= IsText(hijo);
                continue;
            }
            const size_t inicio = texto.size();
            texto += ' ';
            Nombre(hijo.Nombre);
            if (RepeatedChar(std::string_view(texto).substr(inicio))) {
                texto.resize(inicio);
                continue;
            }
            texto += "=\"";
            Value(hijo.Value, true);
            texto += '"';
        }
        if (hasChildren || withText) {
            texto += '>';
            if (hasChildren && !withText) texto += "\r\n";
            for (int i = 0; hasChildren && i < item.Numero(); ++i) {
                const TItemXML& hijo = item[i];
                if (IsText(hijo))
                    Value(hijo.Value, false);
                else if (!IsAttribute(hijo))
                    Elemento(hijo, nivel + 1, !withText);
            }
            Value(item.Value, false);
            if (hasChildren && !withText) texto.append(2 * nivel, ' ');
            texto += "</";
            Nombre(item.Nombre);
            texto += '>';
        } else {
            texto += "/>";
        }
        if (linea) texto += "\r\n";
        if (texto.size() >= 1 << 16) FlushOut();
    }

    static bool IsText(const TItemXML& item) { return !item.IsAttribute && item.Nombre.strlen() == 0; }

    // No tag may have an attribute twice: the first one stays.
    bool RepeatedChar(std::string_view nombre) {
        if (std::find(attributes_.begin(), attributes_.end(), nombre) != attributes_.end()) return true;
        attributes_.emplace_back(nombre);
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
    void Nombre(const DString& nombre) {
        const auto follow = [](char c) { return (c >= '0' && c <= '9') || c == '-' || c == '.'; };
        const auto letter = [](char c) {
            return c & 0x80 || c == ':' || ((c | 32) >= 'a' && (c | 32) <= 'z');
        };
        const std::string_view t = InUtf8(nombre);
        if (t.empty() || follow(t[0])) texto += '_';
        for (const char c : t) texto += letter(c) || follow(c) ? c : '_';
    }

    void Value(const DString& valor, bool attribute) {
        const std::string_view t = InUtf8(valor);
        size_t done = 0;
        for (size_t i = 0; i < t.size(); ++i) {
            const unsigned char c = t[i];
            if (c == 0xEF && (t.substr(i, 3) == "\xEF\xBF\xBE" || t.substr(i, 3) == "\xEF\xBF\xBF")) {
                texto.append(t, done, i - done);  // U+FFFE and U+FFFF are no letters in XML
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
            texto.append(t, done, i - done);
            texto += instead;
            done = i + 1;
        }
        texto.append(t, done);
    }

    TFicheroZKV* file_;
    std::string converted_;
    std::vector<std::string> attributes_;  // of the tag being written
    bool fine_ = true;
};

void Write(TFicheroZKV& fichero, const TItemXML& raiz, bool header) {
    XmlWriter writer(&fichero);
    if (header) writer.texto = kHeader;
    writer.Item(raiz, 0);
    writer.FlushOut();
}

}  // namespace

bool TGestorXML::Guarda(const TStringNomFitx& nombre, const TItemXML& raiz, DString& error,
                        TMonitorProc* monitor) {
    TFicheroZKV fichero;
    if (!fichero.Abre(nombre, TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom,
                      &error, monitor))
        return false;
    Write(fichero, raiz, true);
    const bool cancelled = TMonitorProc::HayStop(monitor);
    if (cancelled) error << "Operation canceled";
    return fichero.CierraEx(!cancelled, &error) && !cancelled;
}

bool TGestorXML::Guarda(TFicheroZKV& fichero, const TItemXML& raiz, DString&, TMonitorProc*) {
    Write(fichero, raiz, Header);
    return true;
}

bool TGestorXML::Guarda_aStr(DString& texto, const TItemXML& raiz, DString&) {
    XmlWriter writer(nullptr);
    if (Header) writer.texto = kHeader;
    writer.Item(raiz, 0);
    texto = DString(writer.texto.c_str(), static_cast<int>(writer.texto.size()), 65001);
    return true;
}

bool TGestorXML::GuardaItem(TFicheroZKV& fichero, const TItemXML& item, int nivel) {
    XmlWriter writer(&fichero);
    writer.Item(item, nivel);
    return writer.FlushOut();
}

void Remove_HTML_Tags_Str(DString& texto) {
    const std::string_view t(texto.c_str(), texto.strlen());
    if (t.find('<') == t.npos) return;
    std::string salida;
    const size_t lastClosing = t.rfind('>'), lastComment = t.rfind("-->");  // no search goes in vain
    for (size_t i = 0; i < t.size();) {
        const char c = i + 1 < t.size() ? t[i + 1] : ' ';
        const bool etiqueta =
            t[i] == '<' && (c == '/' || c == '!' || c == '?' || std::isalpha(static_cast<unsigned char>(c)));
        const std::string_view fin = t.substr(i, 4) == "<!--" ? "-->" : ">";
        const size_t ultimo = fin == ">" ? lastClosing : lastComment;
        const size_t guard = etiqueta && ultimo != t.npos && ultimo > i ? t.find(fin, i + 1) : t.npos;
        if (guard == t.npos)
            salida += t[i++];
        else
            i = guard + fin.size();
    }
    texto = DString(salida.c_str(), static_cast<int>(salida.size()), texto.GetCodepage());
}

void Remove_HTML_Tags(TItemXML& item) {
    Remove_HTML_Tags_Str(item.Value);
    for (int i = 0; i < item.Numero(); ++i) Remove_HTML_Tags(item[i]);
}
