// The second stage of parsing: from the flat list to the tree.
#include "script/TVarnoScriptGrammarParser.h"

namespace {

using Tokens = std::vector<TTokenCS>;
constexpr char kTooDeep[] = "Too many nested brackets";

// Keeps a stack of the groups still open, with the root block at the bottom. A closing bracket
// must match the top group, which then moves into the one below. In "(a[1])" the index goes into
// the group at "]", and the group into the root at ")".
void Agrupa_Bloque(TTokenCS& root) {
    struct Brackets {
        ETokenCS open, close, group;
    };
    static constexpr Brackets kAll[] = {{TK_OpenBrace, TK_CloseBrace, TK_Block},
                                        {TK_OpenParen, TK_CloseParen, TK_Group},
                                        {TK_OpenIndex, TK_CloseIndex, TK_Index}};
    Tokens open(1, TTokenCS(TK_Block));
    for (TTokenCS& token : root.children) {
        if (const Brackets* b = std::ranges::find(kAll, token.kind, &Brackets::open); b != std::end(kAll)) {
            // The later passes recurse into the tree, so its depth is limited here: 500 brackets
            // fit, the next one fails.
            Verifica(open.size() <= TVarnoScriptGrammarParser::kDeepest, kTooDeep);
            open.emplace_back(b->group).line = token.line;
        } else if (b = std::ranges::find(kAll, token.kind, &Brackets::close); b != std::end(kAll)) {
            Verifica(open.size() > 1 && open.back().kind == b->group, kSyntaxError, token.line);
            open[open.size() - 2].Anyade(std::move(open.back()));
            open.pop_back();
        } else {
            open.back().Anyade(std::move(token));
        }
    }
    Verifica(open.size() == 1, kSyntaxError, open.back().line);
    root = std::move(open[0]);
}

// Moves the tokens from `first` up to `end` into a new one.
TTokenCS Mueve_Tokens(Tokens::iterator first, Tokens::iterator end, ETokenCS kind) {
    TTokenCS group(kind);
    if (first != end) group.line = first->line;
    group.children.assign(std::make_move_iterator(first), std::make_move_iterator(end));
    return group;
}

void Separa_Por(TTokenCS& node, ETokenCS separator, ETokenCS kind) {
    Tokens& list = node.children;
    // Children come first, so the groups made below aren't visited again.
    for (TTokenCS& child : list) Separa_Por(child, separator, kind);
    // Without a separator the node stays flat, and the code that runs the tree relies on telling
    // the two forms apart. "a;b;" gives two statements and no empty one behind them, but "a;;b"
    // has an empty one in between.
    if (std::ranges::find(list, separator, &TTokenCS::kind) == list.end()) return;
    Tokens groups;
    for (auto first = list.begin(); first != list.end();) {
        const auto end = std::ranges::find(first, list.end(), separator, &TTokenCS::kind);
        groups.push_back(Mueve_Tokens(first, end, kind));
        first = end == list.end() ? end : end + 1;
    }
    list = std::move(groups);
}

// What follows a keyword, token by token.
class FlowPattern {
public:
    explicit FlowPattern(Tokens& statement) : tokens_(statement) {}

    void Any() { Verifica(next_++ < tokens_.size(), kSyntaxError, tokens_[0].line); }
    void Need(ETokenCS kind) { Verifica(Take(kind), kSyntaxError, tokens_[0].line); }
    // Moves on only when the kind fits, so an optional part can be tried without losing the place.
    bool Take(ETokenCS kind) { return next_ < tokens_.size() && tokens_[next_].kind == kind && ++next_; }
    void Body() {  // without braces, the rest of the statement
        if (Take(TK_Block)) return;
        // At least one token must be there. The rest becomes a block with one statement, the same
        // shape as a body in braces. Nothing is left behind it, so an "else" or the "while" of a
        // "do" is found only after a braced body.
        Any();
        TTokenCS block(TK_Block);
        block.Anyade(Mueve_Tokens(tokens_.begin() + long(next_) - 1, tokens_.end(), TK_Statement));
        tokens_.resize(next_);
        tokens_.back() = std::move(block);
    }
    void End() {
        Verifica(next_ == tokens_.size(), kSyntaxError, tokens_[0].line);
        // The keyword becomes the statement's only child and owns the rest; running the tree and
        // collecting the functions both count on that.
        tokens_[0].children = Mueve_Tokens(tokens_.begin() + 1, tokens_.end(), TK_Group).children;
        tokens_.resize(1);
    }

private:
    Tokens& tokens_;
    size_t next_ = 1;
};

void ShapeFlow(Tokens& statement) {
    const ETokenCS keyword = statement[0].kind;
    FlowPattern pattern(statement);
    if (keyword == TK_Return) {
        // Exactly one token or bracketed group: "return (a + 1);" fits, "return a + 1;" is a
        // syntax error.
        pattern.Any();
    } else if (keyword == TK_Do) {
        pattern.Body(), pattern.Need(TK_While), pattern.Any();
    } else {
        if (keyword == TK_Function) pattern.Any();
        pattern.Need(TK_Group), pattern.Body();
        if (keyword == TK_If && pattern.Take(TK_Else)) pattern.Body();
    }
    pattern.End();
}

void Organiza_Flujo(TTokenCS& node, ETokenCS keyword, int depth) {
    // Bodies without braces add blocks that the bracket limit never counted, so depth is checked
    // again. It is passed by value and counts only the blocks on the way down to this node.
    Verifica(node.kind != TK_Block || depth++ <= TVarnoScriptGrammarParser::kDeepest, kTooDeep);
    if (node.kind == TK_Statement && node.Numero() && node[0].kind == keyword) ShapeFlow(node.children);
    for (TTokenCS& child : node.children) Organiza_Flujo(child, keyword, depth);
}

void Organiza_Funciones(TTokenCS& node) {
    ETokenCS before = TK_Null;
    for (TTokenCS& child : node.children) {
        // In "f(a)(b)" only the first group becomes a call, because the second one follows a
        // TK_Call.
        if (child.kind == TK_Group && before == TK_Word) child.kind = TK_Call;
        before = child.kind;
        Organiza_Funciones(child);
    }
}

void Agrupa_Declaraciones_Funciones(TTokenCS& root) {
    const auto declares = [](const TTokenCS& t) {
        return t.kind == TK_Statement && t.Numero() == 1 && t[0].kind == TK_Function;
    };
    TTokenCS index(TK_Functions);
    // Only top-level declarations are collected, in their order. The index goes last, where
    // Crea_Indice_Funciones looks for it, and is left out when empty.
    for (const TTokenCS& statement : root.children)
        if (declares(statement)) index.Anyade(statement[0]);
    std::erase_if(root.children, declares);
    if (index.Numero()) root.Anyade(std::move(index));
}

}  // namespace

void TVarnoScriptGrammarParser::TokenString(std::string_view text, TTokenCS& root) {
    Str2Tokens(text, root);
    TokenTree(root);
}

void TVarnoScriptGrammarParser::TokenTree(TTokenCS& root) {
    // Brackets come first, so that a separator splits only the node it lies in, and semicolons
    // before commas, so that a list stays within its statement. Calls are marked after the
    // keywords, because ShapeFlow expects a function's parameters to be still a TK_Group.
    Agrupa_Bloque(root);
    Separa_Por(root, TK_Semicolon, TK_Statement);
    Separa_Por(root, TK_Comma, TK_Item);
    for (const ETokenCS keyword : {TK_For, TK_If, TK_While, TK_Do, TK_Function, TK_Return})
        Organiza_Flujo(root, keyword, 0);
    Organiza_Funciones(root);
    Agrupa_Declaraciones_Funciones(root);
}
