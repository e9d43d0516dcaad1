import { LegalPage, LegalSection, SupportLink } from './LegalPage'

export function TermsPage() {
  return (
    <LegalPage title="Terms of Service" revisedOn="2026-01-15">
      <LegalSection number={1} title="Acceptance of Terms">
        <p>
          By creating an account or using Tarvoxen Quarn, you agree to these terms. If you use the service on behalf of
          an agency, you confirm that you may accept them for that agency. If you do not agree, please do not use the
          service.
        </p>
      </LegalSection>
      <LegalSection number={2} title="Description of Service">
        <p>
          Tarvoxen Quarn helps private security agencies run their operations. It includes GPS tracking of officers on
          patrol, incident reporting and personnel management.
        </p>
        <p>
          We may change, suspend or end the service or parts of it. We announce changes that matter to your work in good
          time wherever we can.
        </p>
      </LegalSection>
      <LegalSection number={3} title="User Accounts">
        <p>
          An account belongs to one person. You are responsible for keeping your credentials safe and for everything
          done with your account. Tell your administrator and us at once if you believe that somebody else has used it.
        </p>
      </LegalSection>
      <LegalSection number={4} title="Acceptable Use">
        <p>You may not use the service to:</p>
        <ul>
          <li>reverse engineer the software or attempt to extract its source code;</li>
          <li>track people without their consent, or outside their employment;</li>
          <li>upload malicious content or software.</li>
        </ul>
      </LegalSection>
      <LegalSection number={5} title="Limitation of Liability">
        <p>
          The service supports the work of trained security personnel; it does not replace them or the emergency
          services. To the extent permitted by law, we are not liable for indirect, incidental or consequential damages
          that arise from using the service or from being unable to use it.
        </p>
      </LegalSection>
      <LegalSection number={6} title="Contact">
        <p>
          Questions about these terms? Write to <SupportLink />.
        </p>
      </LegalSection>
    </LegalPage>
  )
}
