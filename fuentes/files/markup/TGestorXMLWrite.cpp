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

constexpr std::string_view CABECERA = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>\r\n";

// Builds XML text and hands it on in large blocks.
class EscritorXML {
public:
    explicit EscritorXML(TFicheroZKV* fichero) : fichero_(fichero) {}

    std::string texto;

    void Item(const TItemXML& item, int nivel) { Elemento(item, nivel, true); }

    bool Vuelca() {
        if (fichero_ && !texto.empty()) {
            bien_ = fichero_->PonTokenBin(texto.data(), static_cast<long long>(texto.size())) && bien_;
            texto.clear();
        }
        return bien_;
    }

private:
    static bool Es_Atributo(const TItemXML& item) { return item.EsAtributo && item.Numero() == 0; }

    // On a line of its own, unless it stands among text, where a blank more would change what is said.
    void Elemento(const TItemXML& item, int nivel, bool linea) {
        if (linea) texto.append(2 * nivel, ' ');
        texto += '<';
        Nombre(item.Nombre);
        bool con_hijos = false, con_texto = item.Valor.strlen() > 0;
        atributos_.clear();
        for (int i = 0; i < item.Numero(); ++i) {
            const TItemXML& hijo = item[i];
            if (!Es_Atributo(hijo)) {
                con_hijos = true;
                con_texto |= Es_Texto(hijo);
                continue;
            }
            const size_t inicio = texto.size();
            texto += ' ';
            Nombre(hijo.Nombre);
            if (Repetido(std::string_view(texto).substr(inicio))) {
                texto.resize(inicio);
                continue;
            }
            texto += "=\"";
            Valor(hijo.Valor, true);
            texto += '"';
        }
        if (con_hijos || con_texto) {
            texto += '>';
            if (con_hijos && !con_texto) texto += "\r\n";
            for (int i = 0; con_hijos && i < item.Numero(); ++i) {
                const TItemXML& hijo = item[i];
                if (Es_Texto(hijo))
                    Valor(hijo.Valor, false);
                else if (!Es_Atributo(hijo))
                    Elemento(hijo, nivel + 1, !con_texto);
            }
            Valor(item.Valor, false);
            if (con_hijos && !con_texto) texto.append(2 * nivel, ' ');
            texto += "</";
            Nombre(item.Nombre);
            texto += '>';
        } else {
            texto += "/>";
        }
        if (linea) texto += "\r\n";
        if (texto.size() >= 1 << 16) Vuelca();
    }

    static bool Es_Texto(const TItemXML& item) { return !item.EsAtributo && item.Nombre.strlen() == 0; }

    // No tag may have an attribute twice: the first one stays.
    bool Repetido(std::string_view nombre) {
        if (std::find(atributos_.begin(), atributos_.end(), nombre) != atributos_.end()) return true;
        atributos_.emplace_back(nombre);
        return false;
    }

    // Valid until the next call.
    std::string_view En_UTF8(const DString& original) {
        const std::string_view t(original.c_str(), original.strlen());
        const int cp = original.GetCodepage();
        if (cp == 65001 && UTF8::Parte_Valida(t) == t.size()) return t;
        return convertido_ =
                   TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(t, cp == 65001 ? 1 : cp), 65001);
    }

    // What no name may hold, or begin with, would make the whole document unreadable.
    void Nombre(const DString& nombre) {
        const auto sigue = [](char c) { return (c >= '0' && c <= '9') || c == '-' || c == '.'; };
        const auto letra = [](char c) {
            return c & 0x80 || c == ':' || ((c | 32) >= 'a' && (c | 32) <= 'z');
        };
        const std::string_view t = En_UTF8(nombre);
        if (t.empty() || sigue(t[0])) texto += '_';
        for (const char c : t) texto += letra(c) || sigue(c) ? c : '_';
    }

    void Valor(const DString& valor, bool atributo) {
        const std::string_view t = En_UTF8(valor);
        size_t hecho = 0;
        for (size_t i = 0; i < t.size(); ++i) {
            const unsigned char c = t[i];
            if (c == 0xEF && (t.substr(i, 3) == "\xEF\xBF\xBE" || t.substr(i, 3) == "\xEF\xBF\xBF")) {
                texto.append(t, hecho, i - hecho);  // U+FFFE and U+FFFF are no letters in XML
                hecho = i + 3;
            }
            if (c > '>') continue;
            const char* en_vez = nullptr;
            switch (c) {
                case '&':
                    en_vez = "&amp;";
                    break;
                case '<':
                    en_vez = "&lt;";
                    break;
                case '>':
                    en_vez = "&gt;";
                    break;
                case '"':
                    en_vez = atributo ? "&quot;" : nullptr;
                    break;
                case '\r':
                    en_vez = "&#13;";
                    break;
                case '\n':
                    en_vez = atributo ? "&#10;" : nullptr;
                    break;
                case '\t':
                    en_vez = atributo ? "&#9;" : nullptr;
                    break;
                default:
                    en_vez = c < ' ' ? "" : nullptr;  // XML has no way to say them
            }
            if (!en_vez) continue;
            texto.append(t, hecho, i - hecho);
            texto += en_vez;
            hecho = i + 1;
        }
        texto.append(t, hecho);
    }

    TFicheroZKV* fichero_;
    std::string convertido_;
    std::vector<std::string> atributos_;  // of the tag being written
    bool bien_ = true;
};

void Escribe(TFicheroZKV& fichero, const TItemXML& raiz, bool cabecera) {
    EscritorXML escritor(&fichero);
    if (cabecera) escritor.texto = CABECERA;
    escritor.Item(raiz, 0);
    escritor.Vuelca();
}

}  // namespace

bool TGestorXML::Guarda(const TStringNomFitx& nombre, const TItemXML& raiz, DString& error,
                        TMonitorProc* monitor) {
    TFicheroZKV fichero;
    if (!fichero.Abre(nombre, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Texto | TFicheroZKV::MF_SinBOM,
                      &error, monitor))
        return false;
    Escribe(fichero, raiz, true);
    const bool cancelado = TMonitorProc::HayStop(monitor);
    if (cancelado) error << "Operation canceled";
    return fichero.CierraEx(!cancelado, &error) && !cancelado;
}

bool TGestorXML::Guarda(TFicheroZKV& fichero, const TItemXML& raiz, DString&, TMonitorProc*) {
    Escribe(fichero, raiz, Cabecera);
    return true;
}

bool TGestorXML::Guarda_aStr(DString& texto, const TItemXML& raiz, DString&) {
    EscritorXML escritor(nullptr);
    if (Cabecera) escritor.texto = CABECERA;
    escritor.Item(raiz, 0);
    texto = DString(escritor.texto.c_str(), static_cast<int>(escritor.texto.size()), 65001);
    return true;
}

bool TGestorXML::GuardaItem(TFicheroZKV& fichero, const TItemXML& item, int nivel) {
    EscritorXML escritor(&fichero);
    escritor.Item(item, nivel);
    return escritor.Vuelca();
}

void Remove_HTML_Tags_Str(DString& texto) {
    const std::string_view t(texto.c_str(), texto.strlen());
    if (t.find('<') == t.npos) return;
    std::string salida;
    const size_t ultimo_cierre = t.rfind('>'), ultimo_comentario = t.rfind("-->");  // no search goes in vain
    for (size_t i = 0; i < t.size();) {
        const char c = i + 1 < t.size() ? t[i + 1] : ' ';
        const bool etiqueta =
            t[i] == '<' && (c == '/' || c == '!' || c == '?' || std::isalpha(static_cast<unsigned char>(c)));
        const std::string_view fin = t.substr(i, 4) == "<!--" ? "-->" : ">";
        const size_t ultimo = fin == ">" ? ultimo_cierre : ultimo_comentario;
        const size_t cierre = etiqueta && ultimo != t.npos && ultimo > i ? t.find(fin, i + 1) : t.npos;
        if (cierre == t.npos)
            salida += t[i++];
        else
            i = cierre + fin.size();
    }
    texto = DString(salida.c_str(), static_cast<int>(salida.size()), texto.GetCodepage());
}

void Remove_HTML_Tags(TItemXML& item) {
    Remove_HTML_Tags_Str(item.Valor);
    for (int i = 0; i < item.Numero(); ++i) Remove_HTML_Tags(item[i]);
}
