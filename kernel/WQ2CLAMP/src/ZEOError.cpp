/*
 * Creates errors, composes their text for the user, and defines the kernel's own errors for a
 * missing object, a bad position and an interruption. An error stores only its ids and additional
 * texts; GetNLSMessage looks up the wording in ZEOMsgCatalog when it is called.
 */
#include "WQ2CLAMP/ZEOError.h"

#include <cctype>
#include <charconv>
#include <string_view>

#include "WQ2CLAMP/ZEOMsgCatalog.h"
#include "WQ2CLAMP/ZEOTypes.h"

namespace {

constexpr const char* KernelCatalogue = "ZEOMathematics";
// Creation and ZEOKVXIsInterruptError share this id, so an interruption is recognized by its id
// and catalogue, not by a class of its own.
constexpr const char* InterruptId = "KVXInterrupt";

// Returns 6601 for "…_ERR_6601", or 0 for an id without a number at its end.
int NumberAtEnd(std::string_view messageId) {
  // Moves back over the digits at the end. The cast is needed because isdigit is undefined for
  // negative characters.
  std::size_t start = messageId.size();
  while (start > 0 && std::isdigit(static_cast<unsigned char>(messageId[start - 1]))) --start;
  // Stays 0 if there are no digits, or if their value doesn't fit into an int, since from_chars
  // then leaves it unchanged.
  int number = 0;
  std::from_chars(messageId.data() + start, messageId.data() + messageId.size(), number);
  return number;
}

}  // namespace

ZEOError::ZEOError(const ZEOString& messageId, const ZEOString& catalogue) : ZEOError(0, messageId, catalogue) {}

ZEOError::ZEOError(int number, const ZEOString& messageId, const ZEOString& catalogue)
    : _id(number ? number : NumberAtEnd(messageId.CStr())), _messageId(messageId), _catalogue(catalogue) {}

ZEOError::~ZEOError() = default;

void ZEOError::Throw(ZEOError* error, const char*, int) {
  // ZEOKVXnull comes back here with a new error, so this recursion ends after one step.
  if (!error) ZEOKVXnull();
  // The thrown type is ZEOError*, even for an object of a derived class, so handlers have to catch
  // that type.
  throw error;
}

ZEOUnicodeString ZEOError::GetNLSMessage() const {
  ZEOUnicodeString message = ZEOMsgCatalog::BuildMessage(_catalogue, _messageId);
  // Without the comparison, a request "Join failed" would give "Join failed: Join failed".
  if (!_request.IsEmpty() && _request != message) message = _request + ": " + message;
  if (!ZEOMsgCatalog::GivesReason(_catalogue, _messageId)) {
    const ZEOUnicodeString reason = GetReason();
    // Gives "Join failed: reason" after an operation name, but "The operation cannot treat this
    // input. reason" after a full sentence.
    const char* link = ZEOMsgCatalog::IsOperationName(_catalogue, _messageId) ? ": " : " ";
    if (!reason.IsEmpty()) message += link + reason;
  }
  if (!_diagnostic.IsEmpty()) message += " " + _diagnostic;
  if (!_advice.IsEmpty()) message += " " + _advice;
  return message;
}

unsigned char ZEOKVXIsInterruptError(const ZEOError* error) {
  return error && error->GetMsgId() == InterruptId && error->GetMsgCatalog() == KernelCatalogue;
}

ZEOError* ZEOKVXInterruptCreation() { return new ZEOError(InterruptId, KernelCatalogue); }

void ZEOKVXnull() { ZEOError::Throw(new ZEOError("KVXNullState", KernelCatalogue), __FILE__, __LINE__); }

void ZEOKVXOutOfRange() { ZEOError::Throw(new ZEOError("KVXOutOfRange", KernelCatalogue), __FILE__, __LINE__); }
