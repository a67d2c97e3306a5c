#pragma once

#include "Core/Parsing/BaseParser.h"
#include "Core/VariableSense/AST.h"
#include "Core/VariableSense/Lexer.h"
#include "Core/VariableSense/Resolver.h"

namespace Lumra {

enum class TVariableSenseParserErrorType {
  ExpectedPercent,
  ExpectedCommaOrCloseParen,
  ExpectedPeriodOrClosingToken,
  ExpectedCloseParenthesis,
  ExpectedClosingToken,
  ExpectedText,
  ExpectedPeriod,
  EmptyVariableReference,
  UnexpectedLineEnding,
  UnexpectedEscape,
  UnknownVariableOrObject,
  UnknownProperty
};

/// Which references stay as they are, other than in arguments.
struct TExpressionExpanderOptions {
  bool IgnoreDollarExpressions = false;   // "$(NAME)"
  bool IgnorePercentExpressions = false;  // "%NAME%"
};

/// Finds the references in a text:
///
///     %NAME%  $(NAME)          a variable, or an object of the project
///     %!NAME%                  a variable whose value is not expanded again
///     %Namespace.NAME%         a variable that others hide
///     %NAME.Member(a, 'b c')%  a member of either, perhaps with arguments; "[…]" will do too
///     %%  $$(                  the signs themselves
///
/// After an error the rest of the text up to the next end of a reference belongs to the wrong one,
/// and the search mostly ends there.
class TVariableSenseParser
    : public TBaseParser<TVariableSenseLexer, TVariableSenseParserErrorType> {
 public:
  TVariableSenseParser(StringView text, const TExpressionExpanderOptions& options,
                       TVariableSenseResolver& resolver)
      : TBaseParser(text), FOptions(options), FResolver(resolver) {}

  std::unique_ptr<TVariableSenseNode> Parse();

 protected:
  String GetErrorString(TVariableSenseParserErrorType type, StringView tokenText,
                        StringView extra) const override;

 private:
  using TNodeType = TVariableSenseASTNodeType;

  // Each rule begins at its first token. False ends the search.
  bool MatchPercentExpression(TVariableSenseNode& parent, const TTextPosition& position);
  bool MatchDollarExpression(TVariableSenseNode& parent, const TTextPosition& position);
  bool MatchExpression(TVariableSenseNode& parent, const TTextPosition& position, TKind terminator);
  bool MatchObjectExpression(TVariableSenseNode& expression, const Ref<IDescriptor>& object,
                             TKind terminator);
  bool MatchPropertiesAndFunctions(TVariableSenseNode& expression, TKind terminator);
  bool MatchVariableNamespaceExpression(TVariableSenseNode& expression, TKind terminator);
  bool MatchVariableExpression(TVariableSenseNode& expression, Ref<TVariableDescriptor> variable,
                               TKind terminator);
  bool MatchNamespacedVariableExpression(TVariableSenseNode& expression,
                                         TVariableSenseNode& nameNode, bool isResolved,
                                         TKind terminator);
  bool MatchMember(TVariableSenseNode& expression, const Ref<IDescriptor>& member);
  bool MatchFunctionExpressionParameters(TVariableSenseNode& function, TKind closing);
  bool MatchParameter(TVariableSenseNode& parameter, TKind closing);
  bool MatchQuotedTextExpression(TVariableSenseNode& parameter);

  TVariableSenseNode& AddNode(TVariableSenseNode& parent, TNodeType type,
                              const TTextPosition& position, StringView name = {});
  bool Fail(TVariableSenseParserErrorType type, TKind end, StringView extra = {});
  bool FailUnknown(TVariableSenseNode& expression, const TVariableSenseNode& name,
                   TKind terminator);
  bool RecoverFromError(TKind end);
  void EatAnyWhiteSpace();

  const TExpressionExpanderOptions FOptions;
  TVariableSenseResolver& FResolver;
};

}  // namespace Lumra
