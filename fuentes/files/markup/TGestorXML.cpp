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

constexpr int kMaxLevels = 256;
// how many times a document may grow, beyond what size
constexpr int kMaxGrowth = 10, kWithoutLimit = 1 << 20;
constexpr size_t kBlock = 1 << 17, kLetter = 4;

// How many of the leading characters are blanks or line ends.
size_t BlanksBefore(std::string_view t) {
    size_t i = 0;
    while (i < t.size() && (t[i] == ' ' || t[i] == '\n' || t[i] == '\r' || t[i] == '\t')) ++i;
    return i;
}

void Append(DString& text, std::string_view t) {
    if (t.empty()) return;
    text.Anyade(t.data(), static_cast<int>(t.size()));
    text.SetCodepage(65001);
}

// Keeps the memory that the text has, so that millions of short texts cost no allocation.
void Set(DString& text, std::string_view t) {
    text.Incre_A(0, false);
    Append(text, t);
}

// Describes an encoding that expat doesn't know by what its bytes mean. In the Asian double-byte
// pages a byte without a meaning of its own begins a pair.
int XMLCALL OtherEncoding(void*, const XML_Char* name, XML_Encoding* info) {
    const int cp = TCodePageHelper::CodepageNameToNum(name);
    if (cp <= 0 || cp == 1200 || cp == 65001 || !TCodePageHelper::AbreCodepage(cp)) return XML_STATUS_ERROR;
    const bool doubled = cp == 932 || cp == 936 || cp == 949 || cp == 950;
    for (int i = 0; i < 256; ++i) {
        const char byte = static_cast<char>(i);
        const std::u16string letter = TCodePageHelper::A_UTF16({&byte, 1}, cp);
        const bool single = letter.size() == 1 && letter[0] != 0xFFFD;
        info->map[i] = i < 128 || (!single && !doubled) ? i : single ? letter[0] : -2;
    }
    info->data = reinterpret_cast<void*>(static_cast<intptr_t>(cp));
    info->convert = [](void* data, const char* pair) {
        const int page = static_cast<int>(reinterpret_cast<intptr_t>(data));
        const std::u16string letter = TCodePageHelper::A_UTF16({pair, 2}, page);
        return letter.size() == 1 && letter[0] != 0xFFFD ? static_cast<int>(letter[0]) : -1;
    };
    info->release = nullptr;
    return XML_STATUS_OK;
}

// The encoding that the XML declaration at the start of a document names; "" when none.
std::string_view DeclaredEncoding(std::string_view head) {
    if (head.starts_with("\xEF\xBB\xBF")) head.remove_prefix(3);
    if (!head.starts_with("<?xml")) return {};
    head = head.substr(0, head.find("?>"));
    const size_t i = head.find("encoding");
    const size_t open = i == head.npos ? i : head.find_first_of("\"'", i);
    if (open == head.npos) return {};
    const size_t close = head.find(head[open], open + 1);
    return close == head.npos ? std::string_view() : head.substr(open + 1, close - open - 1);
}

// Some programs say Latin-1 and write UTF-8; Latin-1 with accents is hardly ever valid UTF-8. Others say
// UTF-16 in single bytes, ASCII, or what nobody knows.
bool HoldsUtf8(std::string_view start) {
    const std::string_view name = DeclaredEncoding(start.substr(0, 1024));
    const int cp = name.empty() ? 65001 : TCodePageHelper::CodepageNameToNum(std::string(name).c_str());
    if (cp <= 0 || cp == 1200 || !TCodePageHelper::AbreCodepage(cp)) return true;
    if (cp != 28591 && cp != 1252) return cp == 65001;
    const std::string_view good = start.substr(0, UTF8::ValidPart(start));
    return start.size() - good.size() < kLetter && std::ranges::any_of(good, [](char c) { return c & 0x80; });
}

}  // namespace

// One reading of a document: expat's events become items.
class XmlReader {
public:
    XmlReader(TGestorXML& manager, TItemXML& root, long long base, bool withName)
        : manager_(manager), root_(root), base_(base), named_(withName), parser_(XML_ParserCreate(nullptr)) {
        if (!parser_) throw std::bad_alloc();
        XML_SetUserData(parser_, this);
        XML_SetElementHandler(parser_, OnBegin, AtEnd);
        XML_SetCharacterDataHandler(parser_, OnText);
        XML_SetUnknownEncodingHandler(parser_, OtherEncoding, nullptr);
        XML_SetBillionLaughsAttackProtectionMaximumAmplification(parser_, kMaxGrowth);
        XML_SetBillionLaughsAttackProtectionActivationThreshold(parser_, kWithoutLimit);
    }
    ~XmlReader() { XML_ParserFree(parser_); }
    XmlReader(const XmlReader&) = delete;
    XmlReader& operator=(const XmlReader&) = delete;

    void SetUtf8() { XML_SetEncoding(parser_, "UTF-8"); }  // whatever the document says
    void WithoutDelay() { XML_SetReparseDeferralEnabled(parser_, XML_FALSE); }
    bool Finished() const { return finished_; }

    // The innermost element is left out: its text may be cut.
    void CloseOpenOnes() {
        if (level_ > 0 && !levels_[level_ - 1].hasChildren) --level_;
        while (level_ > 0) Finish();
    }

    bool Da(std::string_view t, bool last, bool cut = false) {
        if (!Begun(t) && !last) return true;
        std::string repaired;
        const size_t goodBytes = GoodPart(t);
        if (goodBytes < t.size()) t = repaired = Repair(t, goodBytes, cut);
        given_ += static_cast<long long>(t.size());
        return Look(XML_Parse(parser_, t.data(), static_cast<int>(t.size()), last));
    }

    // The same for the next block of a file, without a copy.
    bool Da(TFicheroZKV& file, bool& last) {
        char* const place = static_cast<char*>(XML_GetBuffer(parser_, kBlock));
        if (!place) throw std::bad_alloc();
        std::copy(rest_.begin(), rest_.end(), place);
        const size_t n = rest_.size() + file.ReadUpTo(place + rest_.size(), kBlock - rest_.size());
        std::string_view t(place, n);
        last = n < kBlock;
        rest_.clear();
        if (!Begun(t) && !last) return true;
        const size_t goodBytes = GoodPart(t);
        if (t.data() != place || t.size() - goodBytes >= kLetter || (goodBytes < t.size() && last))
            return Da(std::string(t), last, !last);
        rest_ = t.substr(goodBytes);  // a letter may be cut by the block's end
        given_ += static_cast<long long>(goodBytes);
        return Look(XML_ParseBuffer(parser_, static_cast<int>(goodBytes), last));
    }

    void Explain(DString& error, const CDString& file) const {
        error << "XML error";
        if (file.strlen() > 0) error << " in " << file;
        error << ", line " << ExpatLine(parser_) << ", column " << ExpatColumn(parser_) + 1 << ": "
              << (reason_.empty() ? XML_ErrorString(XML_GetErrorCode(parser_)) : reason_.c_str());
    }

private:
    // What is open at a depth. The item stays here for the next element of that depth unless
    // its parent has taken it.
    struct Nivel {
        std::unique_ptr<TItemXML> item;
        std::string texto;  // since the last child
        void* objeto;
        long long ini;
        bool hasChildren;
    };

    // Leaves out blank lines before the document; false while there is nothing else.
    bool Begun(std::string_view& t) {
        if (begun_) return true;
        const size_t blanks = BlanksBefore(t);
        base_ += static_cast<long long>(blanks);
        t.remove_prefix(blanks);
        if (t.empty()) return false;
        begun_ = true;
        const bool utf16 = t[0] == '\xFF' || t[0] == '\xFE' || t[0] == 0 || (t.size() > 1 && t[1] == 0);
        inUtf8_ = !utf16 && HoldsUtf8(t);
        if (inUtf8_) SetUtf8();  // expat knows fewer names for it, such as "utf8"
        return true;
    }

    size_t GoodPart(std::string_view t) const { return inUtf8_ ? UTF8::ValidPart(t) : t.size(); }

    // Many documents say UTF-8, or nothing, and hold 8-bit letters: these become what they mean.
    std::string Repair(std::string_view t, size_t goodBytes, bool cut) {
        std::string out;
        while (goodBytes < t.size()) {
            out.append(t, 0, goodBytes);
            t.remove_prefix(goodBytes);
            if (t.size() < kLetter && cut) {
                rest_ = t;
                return out;
            }
            const std::string letter = TCodePageHelper::FromUtf16(
                TCodePageHelper::A_UTF16(t.substr(0, 1), TCodePageHelper::OldTexts), 65001);
            out += letter;
            added_.emplace_back(given_ + static_cast<long long>(out.size()),
                                static_cast<int>(letter.size()) - 1);
            t.remove_prefix(1);
            goodBytes = UTF8::ValidPart(t);
        }
        return out.append(t);
    }

    // The place in the file of a place in what expat was given. Asked in rising order.
    long long Place(long long pos) {
        while (!added_.empty() && added_.front().first <= pos) {
            base_ -= added_.front().second;
            added_.pop_front();
        }
        return base_ + pos;
    }

    static void XMLCALL OnBegin(void* self, const XML_Char* name, const XML_Char** attributes) {
        static_cast<XmlReader*>(self)->Escape([&](XmlReader& l) { l.Empieza(name, attributes); });
    }
    static void XMLCALL AtEnd(void* self, const XML_Char*) {
        static_cast<XmlReader*>(self)->Escape([](XmlReader& l) { l.Finish(); });
    }
    static void XMLCALL OnText(void* self, const XML_Char* t, int n) {
        static_cast<XmlReader*>(self)->Escape([=](XmlReader& l) {
            if (l.level_ == 0) return;
            Nivel& open = l.levels_[l.level_ - 1];
            const bool taken = open.objeto && l.manager_.EvNewText &&
                               l.manager_.EvNewText(l.manager_.User, open.objeto, {t, size_t(n)});
            if (!taken) open.texto.append(t, n);
        });
    }

    // Exceptions, of the callbacks too, must not pass through expat.
    template <class F>
    void Escape(F f) {
        if (stopped_) return;
        try {
            f(*this);
        } catch (...) {
            exception_ = std::current_exception();
            Stop("");
        }
    }

    void Stop(std::string reason) {
        reason_ = std::move(reason);
        stopped_ = true;
        XML_StopParser(parser_, XML_FALSE);
    }

    bool Look(XML_Status state) {
        if (exception_) std::rethrow_exception(std::exchange(exception_, nullptr));
        return state == XML_STATUS_OK && !stopped_;
    }

    void Empieza(const char* name, const char** attributes) {
        if (level_ > 0)
            CutText(levels_[level_ - 1]);
        else if (named_ && root_.Nombre.strlen() > 0 && root_.Nombre != name)
            return Stop(std::string("expected <") + root_.Nombre.c_str() + ">, found <" + name + ">");
        if (level_ == kMaxLevels) return Stop("nested too deeply");
        if (!ImpliedFit(attributes)) return Stop("too many default attributes");
        if (static_cast<size_t>(level_) == levels_.size()) levels_.emplace_back();

        void* const parent = level_ > 0 ? levels_[level_ - 1].objeto : nullptr;
        Nivel& n = levels_[level_++];
        if (!n.item) n.item = std::make_unique<TItemXML>();
        TItemXML& item = *n.item;
        std::string_view tag = name;
        if (manager_.DropPrefix && level_ == 1) prefix_ = tag.substr(0, tag.find(':') + 1);
        if (tag.starts_with(prefix_)) tag.remove_prefix(prefix_.size());
        Set(item.Nombre, tag);
        item.Value.Incre_A(0, false);
        item.children_.clear();
        n.texto.clear();
        n.hasChildren = false;
        n.ini = Place(ExpatByteIndex(parser_));
        n.objeto = manager_.EvNewItem ? manager_.EvNewItem(manager_.User, parent, item) : nullptr;

        for (; *attributes; attributes += 2) {
            const bool tell = n.objeto && manager_.EvNewProp;
            TItemXML& attribute = tell ? attribute_ : item.Nuevo("", true, -1);
            Set(attribute.Nombre, attributes[0]);
            Set(attribute.Value, attributes[1]);
            if (!tell) continue;
            attribute.IsAttribute = true;
            bool consumed = true;
            manager_.EvNewProp(manager_.User, n.objeto, attribute, consumed, -1, -1);
        }
    }

    // Defaults that the document declares are repeated in each element; expat's limit doesn't count them.
    bool ImpliedFit(const char** attributes) {
        if (!*attributes) return true;
        for (attributes += XML_GetSpecifiedAttributeCount(parser_); *attributes; ++attributes)
            implied_ += static_cast<long long>(std::strlen(*attributes)) + 4;
        return implied_ <= kWithoutLimit || implied_ <= kMaxGrowth * given_;
    }

    // A child begins: what becomes of the text before it.
    void CutText(Nivel& n) {
        if (BlanksBefore(n.texto) == n.texto.size()) {
            // Between two elements of one line a blank separates words.
            const bool separates =
                manager_.MixedText && n.hasChildren && !n.texto.empty() && n.texto.find('\n') == n.texto.npos;
            if (separates) SaveText(n);
        } else if (manager_.MixedText) {
            SaveText(n);
        } else {
            Append(n.item->Value, n.texto);
        }
        n.texto.clear();
        n.hasChildren = true;
    }

    void SaveText(Nivel& n) { Set(n.item->Nuevo("", false, -1).Value, n.texto); }

    void Finish() {
        Nivel& n = levels_[--level_];
        const bool blank = BlanksBefore(n.texto) == n.texto.size();
        if (!blank || (!n.hasChildren && n.texto.find('\n') == n.texto.npos)) Append(n.item->Value, n.texto);

        const bool tellsEnd = n.objeto && manager_.EvEndItem;
        if (level_ == 0) {
            if (tellsEnd) manager_.EvEndItem(manager_.User, n.objeto);
            root_ = std::move(*n.item);
            finished_ = true;
            return;
        }
        Nivel& parent = levels_[level_ - 1];
        bool loose = false;
        if (parent.objeto && manager_.EvNewProp) {
            loose = true;
            const long long end = Place(ExpatByteIndex(parser_) + ExpatByteCount(parser_));
            manager_.EvNewProp(manager_.User, parent.objeto, *n.item, loose, n.ini, end);
        } else if (tellsEnd && !parent.objeto) {
            loose = true;
            manager_.EvEndItem(manager_.User, n.objeto);
        }
        if (!loose) parent.item->children_.push_back(std::move(n.item));
    }

    TGestorXML& manager_;
    TItemXML& root_;
    long long base_;  // from a place in what expat was given to one in the file
    const bool named_;
    XML_Parser parser_;
    std::vector<Nivel> levels_;
    int level_ = 0;
    TItemXML attribute_;
    std::string prefix_;  // that is dropped
    std::string reason_;
    std::exception_ptr exception_;
    long long given_ = 0;                          // bytes given to expat
    long long implied_ = 0;                        // bytes of the default attributes so far
    std::string rest_;                             // of the last block
    std::deque<std::pair<long long, int>> added_;  // where letters grew, and by how many bytes
    bool begun_ = false, inUtf8_ = true, finished_ = false, stopped_ = false;
};

bool TGestorXML::Lee(const TStringNomFitx& name, TItemXML& root, DString& error, TMonitorProc* monitor) {
    TFicheroZKV file;
    return file.Abre(name, 9, &error, monitor) && Lee(file, root, error, monitor);
}

bool TGestorXML::Lee(TFicheroZKV& file, TItemXML& root, DString& error, TMonitorProc* monitor) {
    const long long total = file.FileSize64();
    const long long unit = total / INT_MAX + 1;  // the monitor counts in an int
    XmlReader reader(*this, root, file.PosActual64(), false);
    bool cancelled = TMonitorProc::HayStop(monitor);  // Start would take it back
    TMonitorProc::Start(monitor, static_cast<int>(total / unit));
    for (bool last = false; !last && !cancelled;) {
        if (!reader.Da(file, last)) {
            reader.Explain(error, file.Nombre());
            Ended = reader.Finished();
            if (KeepCut) reader.CloseOpenOnes();
            return false;
        }
        const int done = static_cast<int>(file.PosActual64() / unit);
        cancelled = monitor && !monitor->Incre(done - monitor->Position);
    }
    if (cancelled) error << "Operation canceled";
    return !cancelled;
}

bool TGestorXML::Lee_Str(const DString& text, TItemXML& root, DString& error, TMonitorProc*) {
    XmlReader reader(*this, root, 0, false);
    std::string converted;
    std::string_view t(text.c_str(), text.strlen());
    const int cp = text.GetCodepage();
    if (cp != 65001 && cp != 1)
        t = converted = TCodePageHelper::FromUtf16(TCodePageHelper::A_UTF16(t, cp), 65001);
    // It may have been something else when its declaration was written.
    if (UTF8::ValidPart(t) == t.size()) reader.SetUtf8();
    if (reader.Da(t, true)) return true;
    reader.Explain(error, DString());
    return false;
}

bool TGestorXML::LeeItem(TFicheroZKV& file, TItemXML& item, DString& error, TMonitorProc*) {
    XmlReader reader(*this, item, file.PosActual64(), true);
    reader.WithoutDelay();
    // An element ends with ">", so no byte behind it is ever taken.
    std::string piece;
    while (!reader.Finished()) {
        const bool end = file.eof();
        if (!end) piece += static_cast<char>(file.fgetc());
        // A long text goes in parts, but never with half a letter.
        if (!end && piece.back() != '>' && (piece.size() < kBlock || piece.back() & 0x80)) continue;
        if (!reader.Da(piece, end)) {
            reader.Explain(error, file.Nombre());
            return false;
        }
        piece.clear();
    }
    return true;
}
