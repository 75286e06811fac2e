#include "files/markup/TGestorXML.h"

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/codecs/UTF8.h"

#include "files/markup/Expat.h"

#include <algorithm>
#include <climits>
#include <deque>
#include <exception>
#include <string>
#include <string_view>

namespace {

constexpr int MAX_NIVELES = 256;
constexpr int MAX_AUMENTO = 10, SIN_LIMITE = 1 << 20;  // how many times a document may grow, beyond what size
constexpr size_t BLOQUE = 1 << 17, LETRA = 4;

// How many of the leading characters are blanks or line ends.
size_t Blancos(std::string_view t) {
    size_t i = 0;
    while (i < t.size() && (t[i] == ' ' || t[i] == '\n' || t[i] == '\r' || t[i] == '\t')) ++i;
    return i;
}

void Anyade(DString& texto, std::string_view t) {
    if (t.empty()) return;
    texto.Anyade(t.data(), static_cast<int>(t.size()));
    texto.SetCodepage(65001);
}

// Keeps the memory that the text has, so that millions of short texts cost no allocation.
void Pon(DString& texto, std::string_view t) {
    texto.Incre_A(0, false);
    Anyade(texto, t);
}

// Describes an encoding that expat doesn't know by what its bytes mean. In the Asian double-byte
// pages a byte without a meaning of its own begins a pair.
int XMLCALL Otra_Codificacion(void*, const XML_Char* nombre, XML_Encoding* info) {
    const int cp = TCodePageHelper::CodepageNameToNum(nombre);
    if (cp <= 0 || cp == 1200 || cp == 65001 || !TCodePageHelper::AbreCodepage(cp)) return XML_STATUS_ERROR;
    const bool doble = cp == 932 || cp == 936 || cp == 949 || cp == 950;
    for (int i = 0; i < 256; ++i) {
        const char byte = static_cast<char>(i);
        const std::u16string letra = TCodePageHelper::A_UTF16({&byte, 1}, cp);
        const bool sola = letra.size() == 1 && letra[0] != 0xFFFD;
        info->map[i] = i < 128 || (!sola && !doble) ? i : sola ? letra[0] : -2;
    }
    info->data = reinterpret_cast<void*>(static_cast<intptr_t>(cp));
    info->convert = [](void* datos, const char* par) {
        const int pagina = static_cast<int>(reinterpret_cast<intptr_t>(datos));
        const std::u16string letra = TCodePageHelper::A_UTF16({par, 2}, pagina);
        return letra.size() == 1 && letra[0] != 0xFFFD ? static_cast<int>(letra[0]) : -1;
    };
    info->release = nullptr;
    return XML_STATUS_OK;
}

// The encoding that the XML declaration at the start of a document names; "" when none.
std::string_view Codificacion_Declarada(std::string_view inicio) {
    if (inicio.starts_with("\xEF\xBB\xBF")) inicio.remove_prefix(3);
    if (!inicio.starts_with("<?xml")) return {};
    inicio = inicio.substr(0, inicio.find("?>"));
    const size_t i = inicio.find("encoding");
    const size_t abre = i == inicio.npos ? i : inicio.find_first_of("\"'", i);
    if (abre == inicio.npos) return {};
    const size_t cierra = inicio.find(inicio[abre], abre + 1);
    return cierra == inicio.npos ? std::string_view() : inicio.substr(abre + 1, cierra - abre - 1);
}

bool Dice_UTF8(std::string_view inicio) {
    const std::string_view nombre = Codificacion_Declarada(inicio);
    return nombre.empty() || TCodePageHelper::CodepageNameToNum(std::string(nombre).c_str()) == 65001;
}

}  // namespace

// One reading of a document: expat's events become items.
class LectorXML {
public:
    LectorXML(TGestorXML& gestor, TItemXML& raiz, long long base, bool con_nombre)
        : gestor_(gestor),
          raiz_(raiz),
          base_(base),
          con_nombre_(con_nombre),
          analizador_(XML_ParserCreate(nullptr)) {
        if (!analizador_) throw std::bad_alloc();
        XML_SetUserData(analizador_, this);
        XML_SetElementHandler(analizador_, Al_Empezar, Al_Acabar);
        XML_SetCharacterDataHandler(analizador_, Al_Leer_Texto);
        XML_SetUnknownEncodingHandler(analizador_, Otra_Codificacion, nullptr);
        XML_SetBillionLaughsAttackProtectionMaximumAmplification(analizador_, MAX_AUMENTO);
        XML_SetBillionLaughsAttackProtectionActivationThreshold(analizador_, SIN_LIMITE);
    }
    ~LectorXML() { XML_ParserFree(analizador_); }
    LectorXML(const LectorXML&) = delete;
    LectorXML& operator=(const LectorXML&) = delete;

    void Es_UTF8() { XML_SetEncoding(analizador_, "UTF-8"); }  // whatever the document says
    void Sin_Demora() { XML_SetReparseDeferralEnabled(analizador_, XML_FALSE); }
    bool Acabado() const { return acabado_; }

    bool Da(std::string_view t, bool ultimo, bool cortado = false) {
        if (!Empezado(t) && !ultimo) return true;
        std::string reparado;
        const size_t buenos = Parte_Buena(t);
        if (buenos < t.size()) t = reparado = Repara(t, buenos, cortado);
        dado_ += static_cast<long long>(t.size());
        return Mira(XML_Parse(analizador_, t.data(), static_cast<int>(t.size()), ultimo));
    }

    // The same for the next block of a file, without a copy.
    bool Da(TFicheroZKV& fichero, bool& ultimo) {
        char* const sitio = static_cast<char*>(XML_GetBuffer(analizador_, BLOQUE));
        if (!sitio) throw std::bad_alloc();
        std::copy(resto_.begin(), resto_.end(), sitio);
        const size_t n = resto_.size() + fichero.LeeHasta(sitio + resto_.size(), BLOQUE - resto_.size());
        std::string_view t(sitio, n);
        ultimo = n < BLOQUE;
        resto_.clear();
        if (!Empezado(t) && !ultimo) return true;
        const size_t buenos = Parte_Buena(t);
        if (t.data() != sitio || t.size() - buenos >= LETRA || (buenos < t.size() && ultimo))
            return Da(std::string(t), ultimo, !ultimo);
        resto_ = t.substr(buenos);  // a letter may be cut by the block's end
        dado_ += static_cast<long long>(buenos);
        return Mira(XML_ParseBuffer(analizador_, static_cast<int>(buenos), ultimo));
    }

    void Explica(DString& error, const CDString& fichero) const {
        error << "XML error";
        if (fichero.strlen() > 0) error << " in " << fichero;
        error << ", line " << ExpatLine(analizador_) << ", column " << ExpatColumn(analizador_) + 1 << ": "
              << (motivo_.empty() ? XML_ErrorString(XML_GetErrorCode(analizador_)) : motivo_.c_str());
    }

private:
    // What is open at a depth. The item stays here for the next element of that depth unless
    // its parent has taken it.
    struct Nivel {
        std::unique_ptr<TItemXML> item;
        std::string texto;  // since the last child
        void* objeto;
        long long ini;
        bool con_hijos;
    };

    // Leaves out blank lines before the document; false while there is nothing else.
    bool Empezado(std::string_view& t) {
        if (empezado_) return true;
        const size_t blancos = Blancos(t);
        base_ += static_cast<long long>(blancos);
        t.remove_prefix(blancos);
        if (t.empty()) return false;
        empezado_ = true;
        const bool utf16 = t[0] == '\xFF' || t[0] == '\xFE' || t[0] == 0 || (t.size() > 1 && t[1] == 0);
        en_utf8_ = !utf16 && Dice_UTF8(t.substr(0, 1024));
        return true;
    }

    size_t Parte_Buena(std::string_view t) const { return en_utf8_ ? UTF8::Parte_Valida(t) : t.size(); }

    // Many documents say UTF-8, or nothing, and hold 8-bit letters: these become what they mean.
    std::string Repara(std::string_view t, size_t buenos, bool cortado) {
        std::string salida;
        while (buenos < t.size()) {
            salida.append(t, 0, buenos);
            t.remove_prefix(buenos);
            if (t.size() < LETRA && cortado) {
                resto_ = t;
                return salida;
            }
            const std::string letra =
                TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(t.substr(0, 1), 1252), 65001);
            salida += letra;
            anyadidos_.emplace_back(dado_ + static_cast<long long>(salida.size()),
                                    static_cast<int>(letra.size()) - 1);
            t.remove_prefix(1);
            buenos = UTF8::Parte_Valida(t);
        }
        return salida.append(t);
    }

    // The place in the file of a place in what expat was given. Asked in rising order.
    long long Sitio(long long pos) {
        while (!anyadidos_.empty() && anyadidos_.front().first <= pos) {
            base_ -= anyadidos_.front().second;
            anyadidos_.pop_front();
        }
        return base_ + pos;
    }

    static void XMLCALL Al_Empezar(void* yo, const XML_Char* nombre, const XML_Char** atributos) {
        static_cast<LectorXML*>(yo)->Protege([&](LectorXML& l) { l.Empieza(nombre, atributos); });
    }
    static void XMLCALL Al_Acabar(void* yo, const XML_Char*) {
        static_cast<LectorXML*>(yo)->Protege([](LectorXML& l) { l.Acaba(); });
    }
    static void XMLCALL Al_Leer_Texto(void* yo, const XML_Char* t, int n) {
        static_cast<LectorXML*>(yo)->Protege([=](LectorXML& l) {
            if (l.nivel_ == 0) return;
            Nivel& open = l.niveles_[l.nivel_ - 1];
            const bool taken = open.objeto && l.gestor_.EvNewText &&
                               l.gestor_.EvNewText(l.gestor_.Usuario, open.objeto, {t, size_t(n)});
            if (!taken) open.texto.append(t, n);
        });
    }

    // Exceptions, of the callbacks too, must not pass through expat.
    template <class F>
    void Protege(F f) {
        if (parado_) return;
        try {
            f(*this);
        } catch (...) {
            excepcion_ = std::current_exception();
            Para("");
        }
    }

    void Para(std::string motivo) {
        motivo_ = std::move(motivo);
        parado_ = true;
        XML_StopParser(analizador_, XML_FALSE);
    }

    bool Mira(XML_Status estado) {
        if (excepcion_) std::rethrow_exception(std::exchange(excepcion_, nullptr));
        return estado == XML_STATUS_OK && !parado_;
    }

    void Empieza(const char* nombre, const char** atributos) {
        if (nivel_ > 0)
            Corta_Texto(niveles_[nivel_ - 1]);
        else if (con_nombre_ && raiz_.Nombre.strlen() > 0 && raiz_.Nombre != nombre)
            return Para(std::string("expected <") + raiz_.Nombre.c_str() + ">, found <" + nombre + ">");
        if (nivel_ == MAX_NIVELES) return Para("nested too deeply");
        if (!Caben_Implicitos(atributos)) return Para("too many default attributes");
        if (static_cast<size_t>(nivel_) == niveles_.size()) niveles_.emplace_back();

        void* const padre = nivel_ > 0 ? niveles_[nivel_ - 1].objeto : nullptr;
        Nivel& n = niveles_[nivel_++];
        if (!n.item) n.item = std::make_unique<TItemXML>();
        TItemXML& item = *n.item;
        Pon(item.Nombre, nombre);
        item.Valor.Incre_A(0, false);
        item.hijos_.clear();
        n.texto.clear();
        n.con_hijos = false;
        n.ini = Sitio(ExpatByteIndex(analizador_));
        n.objeto = gestor_.EvNewItem ? gestor_.EvNewItem(gestor_.Usuario, padre, item) : nullptr;

        for (; *atributos; atributos += 2) {
            const bool avisa = n.objeto && gestor_.EvNewProp;
            TItemXML& atributo = avisa ? atributo_ : item.Nuevo("", true, -1);
            Pon(atributo.Nombre, atributos[0]);
            Pon(atributo.Valor, atributos[1]);
            if (!avisa) continue;
            atributo.EsAtributo = true;
            bool consumido = true;
            gestor_.EvNewProp(gestor_.Usuario, n.objeto, atributo, consumido, -1, -1);
        }
    }

    // Defaults that the document declares are repeated in each element; expat's limit doesn't count them.
    bool Caben_Implicitos(const char** atributos) {
        if (!*atributos) return true;
        for (atributos += XML_GetSpecifiedAttributeCount(analizador_); *atributos; ++atributos)
            implicitos_ += static_cast<long long>(std::strlen(*atributos)) + 4;
        return implicitos_ <= SIN_LIMITE || implicitos_ <= MAX_AUMENTO * dado_;
    }

    // A child begins: what becomes of the text before it.
    void Corta_Texto(Nivel& n) {
        if (Blancos(n.texto) == n.texto.size()) {
            // Between two elements of one line a blank separates words.
            const bool separa = gestor_.TextoMezclado && n.con_hijos && !n.texto.empty() &&
                                n.texto.find('\n') == n.texto.npos;
            if (separa) Guarda_Texto(n);
        } else if (gestor_.TextoMezclado) {
            Guarda_Texto(n);
        } else {
            Anyade(n.item->Valor, n.texto);
        }
        n.texto.clear();
        n.con_hijos = true;
    }

    void Guarda_Texto(Nivel& n) { Pon(n.item->Nuevo("", false, -1).Valor, n.texto); }

    void Acaba() {
        Nivel& n = niveles_[--nivel_];
        const bool en_blanco = Blancos(n.texto) == n.texto.size();
        if (!en_blanco || (!n.con_hijos && n.texto.find('\n') == n.texto.npos))
            Anyade(n.item->Valor, n.texto);

        const bool avisa_fin = n.objeto && gestor_.EvEndItem;
        if (nivel_ == 0) {
            if (avisa_fin) gestor_.EvEndItem(gestor_.Usuario, n.objeto);
            raiz_ = std::move(*n.item);
            acabado_ = true;
            return;
        }
        Nivel& padre = niveles_[nivel_ - 1];
        bool suelto = false;
        if (padre.objeto && gestor_.EvNewProp) {
            suelto = true;
            const long long fin = Sitio(ExpatByteIndex(analizador_) + ExpatByteCount(analizador_));
            gestor_.EvNewProp(gestor_.Usuario, padre.objeto, *n.item, suelto, n.ini, fin);
        } else if (avisa_fin && !padre.objeto) {
            suelto = true;
            gestor_.EvEndItem(gestor_.Usuario, n.objeto);
        }
        if (!suelto) padre.item->hijos_.push_back(std::move(n.item));
    }

    TGestorXML& gestor_;
    TItemXML& raiz_;
    long long base_;  // from a place in what expat was given to one in the file
    const bool con_nombre_;
    XML_Parser analizador_;
    std::vector<Nivel> niveles_;
    int nivel_ = 0;
    TItemXML atributo_;
    std::string motivo_;
    std::exception_ptr excepcion_;
    long long dado_ = 0;                               // bytes given to expat
    long long implicitos_ = 0;                         // bytes of the default attributes so far
    std::string resto_;                                // of the last block
    std::deque<std::pair<long long, int>> anyadidos_;  // where letters grew, and by how many bytes
    bool empezado_ = false, en_utf8_ = true, acabado_ = false, parado_ = false;
};

bool TGestorXML::Lee(const TStringNomFitx& nombre, TItemXML& raiz, DString& error, TMonitorProc* monitor) {
    TFicheroZKV fichero;
    return fichero.Abre(nombre, 9, &error, monitor) && Lee(fichero, raiz, error, monitor);
}

bool TGestorXML::Lee(TFicheroZKV& fichero, TItemXML& raiz, DString& error, TMonitorProc* monitor) {
    const long long total = fichero.FileSize64();
    const long long unidad = total / INT_MAX + 1;  // the monitor counts in an int
    LectorXML lector(*this, raiz, fichero.PosActual64(), false);
    bool cancelado = TMonitorProc::HayStop(monitor);  // Start would take it back
    TMonitorProc::Start(monitor, static_cast<int>(total / unidad));
    for (bool ultimo = false; !ultimo && !cancelado;) {
        if (!lector.Da(fichero, ultimo)) {
            lector.Explica(error, fichero.Nombre());
            return false;
        }
        const int hecho = static_cast<int>(fichero.PosActual64() / unidad);
        cancelado = monitor && !monitor->Incre(hecho - monitor->Posicion);
    }
    if (cancelado) error << "Operation canceled";
    return !cancelado;
}

bool TGestorXML::Lee_Str(const DString& texto, TItemXML& raiz, DString& error, TMonitorProc*) {
    LectorXML lector(*this, raiz, 0, false);
    std::string convertido;
    std::string_view t(texto.c_str(), texto.strlen());
    const int cp = texto.GetCodepage();
    if (cp != 65001 && cp != 1)
        t = convertido = TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(t, cp), 65001);
    // It may have been something else when its declaration was written.
    if (UTF8::Parte_Valida(t) == t.size()) lector.Es_UTF8();
    if (lector.Da(t, true)) return true;
    lector.Explica(error, DString());
    return false;
}

bool TGestorXML::LeeItem(TFicheroZKV& fichero, TItemXML& item, DString& error, TMonitorProc*) {
    LectorXML lector(*this, item, fichero.PosActual64(), true);
    lector.Sin_Demora();
    // An element ends with ">", so no byte behind it is ever taken.
    std::string trozo;
    while (!lector.Acabado()) {
        const bool fin = fichero.eof();
        if (!fin) trozo += static_cast<char>(fichero.fgetc());
        // A long text goes in parts, but never with half a letter.
        if (!fin && trozo.back() != '>' && (trozo.size() < BLOQUE || trozo.back() & 0x80)) continue;
        if (!lector.Da(trozo, fin)) {
            lector.Explica(error, fichero.Nombre());
            return false;
        }
        trozo.clear();
    }
    return true;
}
