// The first stage of parsing: from a text to a flat list of tokens.
#include <charconv>

#include "script/TVarnoScriptGrammarParser.h"

namespace {

using Tokens = std::vector<TTokenCS>;

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
bool IsQuote(char c) { return c == '"' || c == '\''; }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsWordByte(char c) { return IsDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

// A mark and its kind share a place in the two lists. Callers use the result as a truth value, so
// TK_Null must be 0.
ETokenCS SingleKind(char c) {
    constexpr std::string_view kMarks = "(),.;[]{}";
    constexpr ETokenCS kKinds[] = {TK_OpenParen, TK_CloseParen, TK_Comma,     TK_Dot,       TK_Semicolon,
                                   TK_OpenIndex, TK_CloseIndex, TK_OpenBrace, TK_CloseBrace};
    const size_t place = kMarks.find(c);
    return place == kMarks.npos ? TK_Null : kKinds[place];
}

// Stops at the first byte of a token or at the end. A block comment that isn't closed takes the
// rest of the text, and the search for its end starts at 2, so the opening star can't also close
// it.
void SkipBlanksAndComments(std::string_view& rest) {
    const auto skipTo = [&](size_t place, size_t more) {
        rest.remove_prefix(place == rest.npos ? rest.size() : place + more);
    };
    while (!rest.empty()) {
        if (IsBlank(rest[0]))
            rest.remove_prefix(1);
        else if (rest.starts_with("//"))
            skipTo(rest.find_first_of("\r\n"), 0);
        else if (rest.starts_with("/*"))
            skipTo(rest.find("*/", 2), 2);
        else
            return;
    }
}

// The view starts at the opening quote, and only the same quote ends the string, so the other one
// may stand inside. The two lists go by place: n is at 3 and so is the line feed. Running out of
// text is an error.
std::string Lee_String_C(std::string_view& rest) {
    constexpr std::string_view kEscapes = "\"'\\nrt", kMeanings = "\"'\\\n\r\t";
    std::string contents;
    for (size_t i = 1; i < rest.size(); i++) {
        if (rest[i] == rest[0]) return rest.remove_prefix(i + 1), contents;
        if (rest[i] != '\\')
            contents += rest[i];
        else if (++i < rest.size() && kEscapes.find(rest[i]) != kEscapes.npos)
            contents += kMeanings[kEscapes.find(rest[i])];
    }
    throw TXErrorScript{kSyntaxError.c_str()};
}

// A run of word bytes, or of symbols.
std::string_view Lee_Palabra(std::string_view& rest) {
    // Starts at 1, so at least one byte is taken and the scan moves on. x+=1 gives the runs x, +=
    // and 1.
    size_t n = 1;
    while (n < rest.size() && IsWordByte(rest[n]) == IsWordByte(rest[0]) && !IsBlank(rest[n]) &&
           !IsQuote(rest[n]) && !SingleKind(rest[n]))
        n++;
    const std::string_view run = rest.substr(0, n);
    rest.remove_prefix(n);
    return run;
}

TTokenCS Number(std::string_view written) {
    TTokenCS token(TK_Number, written);
    const auto read = std::from_chars(written.data(), written.data() + written.size(), token.number,
                                      std::chars_format::fixed);
    // Out of range also covers numbers too small to hold; those start with 0 or a dot and are left
    // alone, while one that starts with 1 to 9 becomes infinity.
    if (read.ec == std::errc::result_out_of_range && written[0] > '0') token.number = HUGE_VAL;
    return token;
}

TTokenCS Separa_Tokens_Alfanums(std::string_view run) {
    if (!IsDigit(run[0])) return TTokenCS(TK_Word, run);
    const bool hexadecimal = run.size() > 1 && run[1] == 'x';
    Verifica(run.find_first_not_of(hexadecimal ? "0123456789abcdefABCDEF" : "0123456789",
                                   hexadecimal ? 2 : 0) == run.npos,
             kSyntaxError);
    return Number(run);
}

void Clasifica_Tokens_Symbols(std::string_view run, Tokens& tokens) {
    // The whole run is looked up first; only a run of two that isn't known is split and its marks
    // looked up singly. A single unknown mark, or a longer run without a match, is an error.
    for (int kind = TK_Minus; kind <= TK_NotEqual; kind++)
        if (run == OperatorText(ETokenCS(kind))) return void(tokens.emplace_back(ETokenCS(kind)));
    if (run.size() != 2) throw TXErrorScript{DString(kUnknownSymbol.c_str()) << ScriptText(run).Copy()};
    Clasifica_Tokens_Symbols(run.substr(0, 1), tokens);
    Clasifica_Tokens_Symbols(run.substr(1), tokens);
}

void Funde_Tokens_Decimales(Tokens& tokens) {
    size_t kept = 0;
    for (size_t i = 0; i < tokens.size(); i++, kept++) {
        // With a dot neither first nor last, tokens[i + 1] and tokens[kept - 1] exist below.
        Verifica(tokens[i].kind != TK_Dot || (i && i + 1 < tokens.size()), kSyntaxError, tokens[i].line);
        if (tokens[i].kind == TK_Dot && tokens[i + 1].kind == TK_Number) {
            constexpr size_t kLongestNumber = 1000;
            // For 3.14 the 3 that was already kept is taken back and joined; in .5 after an
            // operator the whole part is empty.
            const std::string whole = tokens[kept - 1].kind == TK_Number ? tokens[--kept].Text() : "";
            Verifica(whole.size() < kLongestNumber, kSyntaxError, tokens[i].line);
            tokens[kept] = Number(whole + "." + tokens[++i].Text());
            tokens[kept].line = tokens[i].line;
        } else if (kept != i) {
            tokens[kept] = std::move(tokens[i]);
        }
    }
    tokens.resize(kept);
}

void Traduce_Token_Word(TTokenCS& token) {
    static constexpr std::pair<std::string_view, ETokenCS> kKeywords[] = {
        {"for", TK_For},       {"while", TK_While},      {"if", TK_If}, {"else", TK_Else}, {"do", TK_Do},
        {"return", TK_Return}, {"function", TK_Function}};
    if (token.kind != TK_Word) return;
    const std::string_view word = token.text.View();
    if (word == "true" || word == "false") return void(token = Number(word == "true" ? "1" : "0"));
    for (const auto& [keyword, kind] : kKeywords)
        if (word == keyword) return void(token = TTokenCS(kind));
}

// One, or the two that stand together as one run of symbols.
void ReadTokens(std::string_view& rest, Tokens& tokens) {
    if (const ETokenCS kind = SingleKind(rest[0])) {
        tokens.emplace_back(kind);
        rest.remove_prefix(1);
    } else if (IsQuote(rest[0])) {
        // No new token for a neighbour, so the joined text keeps the line of its first part.
        if (tokens.empty() || tokens.back().kind != TK_String) tokens.emplace_back(TK_String);
        tokens.back().text.Append(Lee_String_C(rest));  // neighbours are one
    } else if (const std::string_view run = Lee_Palabra(rest); IsWordByte(run[0])) {
        tokens.push_back(Separa_Tokens_Alfanums(run));
    } else {
        Clasifica_Tokens_Symbols(run, tokens);
    }
}

}  // namespace

void TVarnoScriptGrammarParser::Str2Tokens(std::string_view rest, TTokenCS& root) {
    root = TTokenCS(TK_Block);
    Tokens& tokens = root.children;
    int line = 1;
    const char* counted = rest.data();
    try {
        while (SkipBlanksAndComments(rest), !rest.empty()) {
            // Counts the line breaks since the last token's start, so those inside a string or
            // comment are counted too.
            line += int(std::count(counted, rest.data(), '\n'));
            counted = rest.data();
            const size_t before = tokens.size();
            ReadTokens(rest, tokens);
            for (size_t i = before; i < tokens.size(); i++) tokens[i].line = line;
        }
    } catch (TXErrorScript& error) {
        // The readers throw without a line, so the error gets the one where the failing piece
        // starts.
        error.line = line;
        throw;
    }
    Funde_Tokens_Decimales(tokens);
    // Words are translated after the decimals are joined: done before, the true in x.true would be
    // a number and merge with the dot. The line is saved because the translation can put a new
    // token in place of the old.
    for (TTokenCS& token : tokens) {
        const int itsLine = token.line;
        Traduce_Token_Word(token);
        token.line = itsLine;
    }
}
