/*
 * Parses XML with expat and builds a tree of TItemXML, or hands elements to the caller's handlers
 * as they close, so that a large document needn't stay in memory. The reading functions settle the
 * encoding first, because expat takes none once parsing has begun, and then feed the bytes to a
 * LectorXML. Its open elements form a stack of levels, where start tags push, end tags pop and
 * text gathers in the innermost. A refusal or exception inside a callback stops expat and reaches
 * the caller after expat has returned.
 */
#include "files/TGestorXML.h"

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/UTF8.h"

#define XML_DTD    // declares the limits on entities, which every build of the library has
#include <expat.h>

#include <climits>
#include <exception>
#include <string>
#include <string_view>

namespace {

constexpr int MAX_NIVELES = 256;
constexpr size_t BLOQUE = 1 << 17;

bool En_Blanco(std::string_view t) { return t.find_first_not_of(" \t\r\n") == t.npos; }

// Takes the buffer that the text has, so that millions of short texts cost no allocation.
void Pon(DString& texto, const char* t, size_t n) {
    texto.Incre_A(static_cast<int>(n), false);
    texto.Anyade(t, static_cast<int>(n));
    texto.SetCodepage(65001);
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
        // Bytes below 128 must stand for themselves, or expat rejects the table. In page 1252 the
        // byte 0x80 becomes 0x20AC, and a byte without a letter keeps its own number. In a
        // double-byte page a byte that means nothing alone gets -2, which makes expat call convert
        // with it and the next byte.
        info->map[i] = i < 128 || (!sola && !doble) ? i : sola ? letra[0] : -2;
    }
    // The page number travels in the pointer itself, so nothing is allocated and release can stay
    // null.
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
    // base is added to expat's byte index to make the positions that EvNewProp gets. With
    // con_nombre, a name that raiz already holds is the one that the root element must have.
    LectorXML(TGestorXML& gestor, TItemXML& raiz, long long base, bool con_nombre)
        : gestor_(gestor), raiz_(raiz), base_(base), con_nombre_(con_nombre), analizador_(XML_ParserCreate(nullptr)) {
        if (!analizador_) throw std::bad_alloc();
        XML_SetUserData(analizador_, this);
        XML_SetElementHandler(analizador_, Al_Empezar, Al_Acabar);
        XML_SetCharacterDataHandler(analizador_, Al_Leer_Texto);
        XML_SetUnknownEncodingHandler(analizador_, Otra_Codificacion, nullptr);
        // Entities may make the text at most ten times as long as the input. The check begins once
        // 1 MiB (1 << 20) has been processed, so a small document may exceed the factor.
        XML_SetBillionLaughsAttackProtectionMaximumAmplification(analizador_, 10);
        XML_SetBillionLaughsAttackProtectionActivationThreshold(analizador_, 1 << 20);
    }
    ~LectorXML() { XML_ParserFree(analizador_); }
    LectorXML(const LectorXML&) = delete;
    LectorXML& operator=(const LectorXML&) = delete;

    void Fija_Codificacion(const char* nombre) { XML_SetEncoding(analizador_, nombre); }
    // Expat may put off an unfinished token until more bytes have come. LeeItem can't wait for
    // that, as it must know at the closing ">" whether its element has ended.
    void Sin_Demora() { XML_SetReparseDeferralEnabled(analizador_, XML_FALSE); }
    bool Acabado() const { return acabado_; }

    bool Da(const char* datos, int n, bool ultimo) { return Mira(XML_Parse(analizador_, datos, n, ultimo)); }

    // The same without a copy: fill what Sitio gives, then tell how much it was.
    void* Sitio(int n) {
        void* sitio = XML_GetBuffer(analizador_, n);
        if (!sitio) throw std::bad_alloc();
        return sitio;
    }
    bool Da_Sitio(int n, bool ultimo) { return Mira(XML_ParseBuffer(analizador_, n, ultimo)); }

    void Explica(DString& error, const CDString& fichero) const {
        error << "XML error";
        if (fichero.strlen() > 0) error << " in " << fichero;
        // Expat counts columns from 0, hence the 1. After a stop of our own expat would only say
        // that parsing was aborted, so motivo_ goes first.
        error << ", line " << static_cast<long long>(XML_GetCurrentLineNumber(analizador_)) << ", column "
              << static_cast<long long>(XML_GetCurrentColumnNumber(analizador_) + 1) << ": "
              << (motivo_.empty() ? XML_ErrorString(XML_GetErrorCode(analizador_)) : motivo_.c_str());
    }

private:
    // What is open at a depth. The item stays here for the next element of that depth unless
    // its parent has taken it.
    struct Nivel {
        std::unique_ptr<TItemXML> item;
        std::string texto;    // since the last child
        void* objeto;
        long long ini;
        bool con_hijos;
    };

    static void XMLCALL Al_Empezar(void* yo, const XML_Char* nombre, const XML_Char** atributos) {
        static_cast<LectorXML*>(yo)->Protege([&](LectorXML& l) { l.Empieza(nombre, atributos); });
    }
    static void XMLCALL Al_Acabar(void* yo, const XML_Char*) {
        static_cast<LectorXML*>(yo)->Protege([](LectorXML& l) { l.Acaba(); });
    }
    static void XMLCALL Al_Leer_Texto(void* yo, const XML_Char* t, int n) {
        // Expat may deliver one run of text in several calls, so the pieces are joined and judged
        // only when a tag comes.
        static_cast<LectorXML*>(yo)->Protege([=](LectorXML& l) {
            if (l.nivel_ > 0) l.niveles_[l.nivel_ - 1].texto.append(t, n);
        });
    }

    // Exceptions, of the callbacks too, must not pass through expat.
    template <class F>
    void Protege(F f) {
        // After a stop expat may still deliver events, such as the end of an empty element whose
        // start was just refused. Acaba would then lower nivel_ for a level that Empieza never
        // opened, to -1 at the root.
        if (parado_) return;
        try {
            f(*this);
        } catch (...) {
            // Mira throws it again when expat has returned.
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
        if (nivel_ > 0) Corta_Texto(niveles_[nivel_ - 1]);
        else if (con_nombre_ && raiz_.Nombre.strlen() > 0 && raiz_.Nombre != nombre)
            return Para(std::string("expected <") + raiz_.Nombre.c_str() + ">, found <" + nombre + ">");
        if (nivel_ == MAX_NIVELES) return Para("nested too deeply");
        // Levels are added but never removed, so their buffers serve again. Growing may move them,
        // which is why the reference n is taken only afterwards.
        if (static_cast<size_t>(nivel_) == niveles_.size()) niveles_.emplace_back();

        void* const padre = nivel_ > 0 ? niveles_[nivel_ - 1].objeto : nullptr;
        Nivel& n = niveles_[nivel_++];
        if (!n.item) n.item = std::make_unique<TItemXML>();
        TItemXML& item = *n.item;
        Pon(item.Nombre, nombre, std::strlen(nombre));
        item.Valor.Incre_A(0, false);
        item.hijos_.clear();
        n.texto.clear();
        n.con_hijos = false;
        n.ini = base_ + XML_GetCurrentByteIndex(analizador_);
        n.objeto = gestor_.EvNewItem ? gestor_.EvNewItem(gestor_.Usuario, padre, item) : nullptr;

        for (; *atributos; atributos += 2) {
            // If this element has an object, its attributes go to EvNewProp, with -1 for both
            // positions and consumido not looked at afterwards. Otherwise they are stored in the
            // item. atributo_ is overwritten by the next attribute, so a handler must not hold on
            // to it.
            const bool avisa = n.objeto && gestor_.EvNewProp;
            TItemXML& atributo = avisa ? atributo_ : item.Nuevo("", true, -1);
            Pon(atributo.Nombre, atributos[0], std::strlen(atributos[0]));
            Pon(atributo.Valor, atributos[1], std::strlen(atributos[1]));
            if (!avisa) continue;
            atributo.EsAtributo = true;
            bool consumido = true;
            gestor_.EvNewProp(gestor_.Usuario, n.objeto, atributo, consumido, -1, -1);
        }
    }

    // A child begins: what becomes of the text before it.
    void Corta_Texto(Nivel& n) {
        // Take an element with the text "one", a child, then the text "two". With TextoMezclado,
        // "one" becomes a nameless child item and "two" the value; without it the value is
        // "onetwo". Blank text is dropped, except in mixed text when it follows a child and has no
        // line end.
        if (n.texto.empty()) {
        } else if (En_Blanco(n.texto)) {
            // Between two elements of one line a blank separates words.
            if (gestor_.TextoMezclado && n.con_hijos && n.texto.find('\n') == n.texto.npos) Guarda_Texto(n);
        } else if (gestor_.TextoMezclado) {
            Guarda_Texto(n);
        } else {
            n.item->Valor.Anyade(n.texto.data(), static_cast<int>(n.texto.size()));
            n.item->Valor.SetCodepage(65001);
        }
        n.texto.clear();
        n.con_hijos = true;
    }

    void Guarda_Texto(Nivel& n) { Pon(n.item->Nuevo("", false, -1).Valor, n.texto.data(), n.texto.size()); }

    void Acaba() {
        Nivel& n = niveles_[--nivel_];
        // In an element without children, blanks on one line are a value, so a single space is
        // kept. Behind a child, or with a line end among them, blanks are only layout and are
        // dropped.
        const bool vale = n.con_hijos || n.texto.find('\n') != n.texto.npos ? !En_Blanco(n.texto) : !n.texto.empty();
        if (vale) {
            n.item->Valor.Anyade(n.texto.data(), static_cast<int>(n.texto.size()));
            n.item->Valor.SetCodepage(65001);
        }

        const bool avisa_fin = n.objeto && gestor_.EvEndItem;
        if (nivel_ == 0) {
            if (avisa_fin) gestor_.EvEndItem(gestor_.Usuario, n.objeto);
            // The tree is handed over only when the root closes; a document that fails earlier
            // leaves raiz as it was.
            raiz_ = std::move(*n.item);
            acabado_ = true;
            return;
        }
        Nivel& padre = niveles_[nivel_ - 1];
        bool suelto = false;
        // suelto goes in as true. If it is still true after the call, the item stays out of the
        // tree and its memory serves the next element of this depth.
        if (padre.objeto && gestor_.EvNewProp) {
            suelto = true;
            // At an end tag the byte index is where that tag begins, so its length is added. An
            // element that starts at 10 and whose end tag takes 4 bytes from 14 on gets ini 10 and
            // fin 18.
            const long long fin =
                base_ + XML_GetCurrentByteIndex(analizador_) + XML_GetCurrentByteCount(analizador_);
            gestor_.EvNewProp(gestor_.Usuario, padre.objeto, *n.item, suelto, n.ini, fin);
        } else if (avisa_fin && !padre.objeto) {
            suelto = true;
            gestor_.EvEndItem(gestor_.Usuario, n.objeto);
        }
        if (!suelto) padre.item->hijos_.push_back(std::move(n.item));
    }

    TGestorXML& gestor_;
    TItemXML& raiz_;
    const long long base_;
    const bool con_nombre_;
    XML_Parser analizador_;
    std::vector<Nivel> niveles_;
    int nivel_ = 0;
    TItemXML atributo_;
    std::string motivo_;
    std::exception_ptr excepcion_;
    bool acabado_ = false, parado_ = false;
};

namespace {

// Blank lines before the declaration are no part of the document.
std::string_view Sin_Blancos(std::string_view t) {
    return t.substr(std::min(t.find_first_not_of(" \t\r\n"), t.size()));
}

// Many files say UTF-8, or nothing, and hold 8-bit letters. Looks ahead from the first block on, and comes back.
bool Tiene_Letras_De_8_Bits(TFicheroZKV& fichero, std::string_view primero) {
    // A byte order mark or a zero among the first two bytes means UTF-16, which is left to expat.
    // A declared encoding other than UTF-8 is believed.
    const bool utf16 = primero.size() > 1 && (primero[0] == '\xFF' || primero[0] == '\xFE' || !primero[0] || !primero[1]);
    if (utf16 || !Dice_UTF8(primero.substr(0, 1024))) return false;
    const long long inicio = fichero.PosActual64();
    std::string bloque;
    std::string_view t = primero;
    bool malas = false;
    for (long long fin = inicio; !t.empty() && !malas;) {
        // A character cut by the block's end leaves at most 3 bytes, so 4 or more are bad. If a
        // block ends with E2 82, the start of a euro sign, resto is 2 and the next block is read
        // from 2 bytes earlier. At the end of the file the same 2 bytes come again alone, buenos
        // is 0, and they count as bad.
        const size_t buenos = UTF8::Parte_Valida(t), resto = t.size() - buenos;
        malas = buenos == 0 || resto >= 4;
        // A character may be cut by the block's end.
        if (resto > 0) fichero.Posicionate64(fin - static_cast<long long>(resto));
        else if (t.size() < BLOQUE) break;
        bloque.resize(BLOQUE);
        t = std::string_view(bloque).substr(0, fichero.LeeHasta(bloque.data(), BLOQUE));
        fin = fichero.PosActual64();
    }
    if (!bloque.empty()) fichero.Posicionate64(inicio);
    return malas;
}

}  // namespace

bool TGestorXML::Lee(const TStringNomFitx& nombre, TItemXML& raiz, DString& error, TMonitorProc* monitor) {
    TFicheroZKV fichero;
    return fichero.Abre(nombre, 9, &error, monitor) && Lee(fichero, raiz, error, monitor);
}

bool TGestorXML::Lee(TFicheroZKV& fichero, TItemXML& raiz, DString& error, TMonitorProc* monitor) {
    std::string primero(BLOQUE, '\0');
    primero.resize(fichero.LeeHasta(primero.data(), BLOQUE));
    const std::string_view t = Sin_Blancos(primero);
    const long long pos = fichero.PosActual64(), total = fichero.FileSize64();
    LectorXML lector(*this, raiz, pos - static_cast<long long>(t.size()), false);
    if (Tiene_Letras_De_8_Bits(fichero, t)) lector.Fija_Codificacion("windows-1252");

    // For 5,000,000,000 bytes the unit is 3 and the monitor's total 1,666,666,666.
    const long long unidad = total / INT_MAX + 1;    // the monitor counts in an int
    TMonitorProc::Start(monitor, static_cast<int>(total / unidad));
    bool ultimo = primero.size() < BLOQUE, bien = lector.Da(t.data(), static_cast<int>(t.size()), ultimo);
    while (bien && !ultimo) {
        const int n = static_cast<int>(fichero.LeeHasta(lector.Sitio(BLOQUE), BLOQUE));
        // A short block marks the end. When the size is an exact multiple of BLOQUE, the last read
        // gives 0 bytes, and that empty block tells expat that the document is over.
        ultimo = n < static_cast<int>(BLOQUE);
        bien = lector.Da_Sitio(n, ultimo);
        if (monitor && !monitor->Incre(static_cast<int>(n / unidad))) {
            error << "Operation canceled";
            return false;
        }
    }
    if (!bien) lector.Explica(error, fichero.Nombre());
    return bien;
}

bool TGestorXML::Lee_Str(const DString& texto, TItemXML& raiz, DString& error, TMonitorProc*) {
    LectorXML lector(*this, raiz, 0, false);
    std::string convertido;
    std::string_view t(texto.c_str(), texto.strlen());
    const int cp = texto.GetCodepage();
    if (cp != 65001 && cp != 1) t = convertido = TCodePageHelper::De_UTF16(TCodePageHelper::A_UTF16(t, cp), 65001);
    t = Sin_Blancos(t);
    // What is UTF-8 here may have been something else when its declaration was written.
    if (UTF8::Parte_Valida(t) == t.size()) lector.Fija_Codificacion("UTF-8");
    else if (Dice_UTF8(t.substr(0, 1024))) lector.Fija_Codificacion("windows-1252");
    if (lector.Da(t.data(), static_cast<int>(t.size()), true)) return true;
    lector.Explica(error, DString());
    return false;
}

// Reads one element from the file's current position and leaves the file right behind it, so that
// other data can follow. A name already in item is the one expected.
bool TGestorXML::LeeItem(TFicheroZKV& fichero, TItemXML& item, DString& error, TMonitorProc*) {
    LectorXML lector(*this, item, fichero.PosActual64(), true);
    lector.Sin_Demora();
    // An element ends with ">", so no byte behind it is ever taken.
    std::string trozo;
    for (bool empezado = false; !lector.Acabado();) {
        // At the end of the file the rest goes in as the last piece, so an unfinished element
        // becomes an error instead of an endless loop.
        const bool fin = fichero.eof();
        if (!fin) {
            const char c = static_cast<char>(fichero.fgetc());
            if (!empezado && std::strchr(" \t\r\n", c)) continue;
            empezado = true;
            trozo += c;
            // A ">" inside an attribute or a comment also hands over a piece, which does no harm,
            // as expat joins them. Without any ">", a piece goes out at BLOQUE bytes, so trozo
            // stays bounded.
            if (c != '>' && trozo.size() < BLOQUE) continue;
        }
        if (!lector.Da(trozo.data(), static_cast<int>(trozo.size()), fin)) {
            lector.Explica(error, fichero.Nombre());
            return false;
        }
        trozo.clear();
    }
    return true;
}
